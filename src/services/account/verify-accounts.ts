import { Logger } from '../../core/logging/logger';
import type { ToastService } from '../../core/toasts/toast-service';
import { SourceIds } from '../../data/models/source-ids';
import { t } from '../../i18n/texts';
import type { AccountService } from './account-service';

const log = new Logger('AccountStatusCheck');

export interface AccountStatusVerificationResult {
  /** Those whose logins could not be checked, and stay as they are. */
  readonly failedPlatforms: readonly string[];
  /** The person was told of a login or a membership that has ended. */
  readonly hasNews: boolean;
}

/** Checks one login after the other, ends those that are over, and tells the person of them. */
export async function verifyAllAccountStatuses(
  services: readonly AccountService[],
  toasts: ToastService,
): Promise<AccountStatusVerificationResult> {
  const failedPlatforms: string[] = [];
  let hasNews = false;
  for (const service of services) {
    const outcome = await verify(service, toasts);
    if (outcome === 'failed') failedPlatforms.push(service.platform);
    hasNews ||= outcome === 'told';
  }
  return { failedPlatforms, hasNews };
}

async function verify(service: AccountService, toasts: ToastService): Promise<'unchanged' | 'told' | 'failed'> {
  const { revision } = service;
  const account = await service.getCurrentAccount();
  if (!account?.isLoggedIn) return 'unchanged';
  const platform = SourceIds.displayNameFor(service.platform);
  try {
    const result = await service.checkAccountStatus();
    // The answer is about credentials that the person, or a refresh, has replaced meanwhile.
    if (revision !== service.revision) return 'unchanged';
    switch (result.status) {
      case 'error':
        return 'failed';
      case 'invalid':
        await service.logout();
        toasts.showWarning(t.account.sessionExpired({ platform }));
        return 'told';
      case 'valid':
        if (!account.isVip || result.isVip) return 'unchanged';
        toasts.showInfo(t.account.vipExpired({ platform }));
        return 'told';
    }
  } catch (error) {
    log.warning(`${service.platform} status check failed: ${error}`);
    return 'failed';
  }
}
