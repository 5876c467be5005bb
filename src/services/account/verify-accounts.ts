import { Logger } from '../../core/logging/logger';
import type { ToastService } from '../../core/toasts/toast-service';
import { SourceIds } from '../../data/models/source-ids';
import { t } from '../../i18n/texts';
import type { AccountService } from './account-service';

const log = new Logger('AccountStatusCheck');

export interface AccountStatusVerificationResult {
  /** Those whose logins could not be checked, and stay as they are. */
  readonly failedPlatforms: readonly string[];
}

/** Checks one login after the other, ends those that are over, and tells the person of them. */
export async function verifyAllAccountStatuses(
  services: readonly AccountService[],
  toasts: ToastService,
): Promise<AccountStatusVerificationResult> {
  const failedPlatforms: string[] = [];
  for (const service of services) {
    if (!(await verify(service, toasts))) failedPlatforms.push(service.platform);
  }
  return { failedPlatforms };
}

/** False when the check came to no end. */
async function verify(service: AccountService, toasts: ToastService): Promise<boolean> {
  const { revision } = service;
  const account = await service.getCurrentAccount();
  if (!account?.isLoggedIn) return true;
  const platform = SourceIds.displayNameFor(service.platform);
  try {
    const result = await service.checkAccountStatus();
    // The answer is about credentials that the person, or a refresh, has replaced meanwhile.
    if (revision !== service.revision) return true;
    if (result.status === 'invalid') {
      await service.logout();
      toasts.showWarning(t.account.sessionExpired({ platform }));
    } else if (result.status === 'valid' && account.isVip && !result.isVip) {
      toasts.showInfo(t.account.vipExpired({ platform }));
    }
    return result.status !== 'error';
  } catch (error) {
    log.warning(`${service.platform} status check failed: ${error}`);
    return false;
  }
}
