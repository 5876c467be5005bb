import { Logger } from '../../core/logging/logger';
import type { ToastService } from '../../core/toasts/toast-service';
import { SourceIds } from '../../data/models/source-ids';
import { t } from '../../i18n/texts';
import type { AccountService } from './account-service';

const log = new Logger('AccountStatusCheck');

export interface AccountStatusVerificationResult {
  /** Those whose logins could not be checked, and stay as they are. */
  readonly failedPlatforms: readonly string[];
  /** What the person was told of logins and memberships that have ended. */
  readonly news: readonly string[];
}

type Outcome = 'unchanged' | 'failed' | 'sessionExpired' | 'vipExpired';

/** Checks one login after the other, ends those that are over, and tells the person of them. */
export async function verifyAllAccountStatuses(
  services: readonly AccountService[],
  toasts: ToastService,
): Promise<AccountStatusVerificationResult> {
  const failedPlatforms: string[] = [];
  const news: string[] = [];
  let hasLoginEnded = false;
  for (const service of services) {
    const outcome = await verify(service);
    if (outcome === 'failed') {
      failedPlatforms.push(service.platform);
    } else if (outcome !== 'unchanged') {
      news.push(t.account[outcome]({ platform: SourceIds.displayNameFor(service.platform) }));
      hasLoginEnded ||= outcome === 'sessionExpired';
    }
  }
  // All in one toast, for each replaces the one before.
  if (hasLoginEnded) toasts.showWarning(news.join('\n'));
  else if (news.length > 0) toasts.showInfo(news.join('\n'));
  return { failedPlatforms, news };
}

async function verify(service: AccountService): Promise<Outcome> {
  const { revision } = service;
  const account = await service.getCurrentAccount();
  if (!account?.isLoggedIn) return 'unchanged';
  try {
    const result = await service.checkAccountStatus();
    // The answer is about credentials that the person, or a refresh, has replaced meanwhile.
    if (revision !== service.revision) return 'unchanged';
    switch (result.status) {
      case 'error':
        return 'failed';
      case 'invalid':
        await service.logout();
        return 'sessionExpired';
      case 'valid':
        return account.isVip && !result.isVip ? 'vipExpired' : 'unchanged';
    }
  } catch (error) {
    log.warning(`${service.platform} status check failed: ${error}`);
    return 'failed';
  }
}
