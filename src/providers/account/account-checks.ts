import { Logger } from '../../core/logging/logger';
import { toastServiceProvider } from '../../core/toasts/toast-service';
import { accountServicesProvider, bilibiliAccountServiceProvider } from '../../services/account/account-services';
import { verifyAllAccountStatuses } from '../../services/account/verify-accounts';
import { futureProvider } from '../../state/provider';

const log = new Logger('AccountRefresh');

/** Once at the start: exchanges Bilibili's cookies if they have aged. */
const accountCookieRefreshProvider = futureProvider('accountCookieRefresh', async (ref) => {
  const bilibili = ref.read(bilibiliAccountServiceProvider);
  if (!(await bilibili.isLoggedIn())) return;
  try {
    if (await bilibili.refreshCredentials()) log.info('Bilibili cookie refresh check completed');
    else log.warning('Bilibili cookie refresh failed');
  } catch (error) {
    log.warning(`Bilibili cookie refresh check failed: ${error}`);
  }
});

/** Once at the start, with the cookies as the refresh has left them. */
export const accountStatusCheckProvider = futureProvider('accountStatusCheck', async (ref) => {
  const toasts = ref.read(toastServiceProvider);
  const services = ref.read(accountServicesProvider);
  await ref.read(accountCookieRefreshProvider.future);
  await verifyAllAccountStatuses(services, toasts);
});
