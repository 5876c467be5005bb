import { expect, it, vi } from 'vitest';
import type { StandInControl } from '../../../stand-in/control';
import { YOUTUBE_COOKIES } from '../../../testing/log-in-everywhere';
import { openTestAccounts } from '../../../testing/test-accounts';
import { toastServiceProvider } from '../../core/toasts/toast-service';
import { accountRepositoryProvider } from '../../data/repositories/account-repository';
import { accountServicesProvider } from '../../services/account/account-services';
import { verifyAllAccountStatuses } from '../../services/account/verify-accounts';
import type { Container } from '../../state/container';
import { accountStatusCheckProvider } from './account-checks';
import { isLoggedInProvider } from './accounts';

const PLATFORMS = ['bilibili', 'youtube', 'netease'];

const verify = (container: Container) =>
  verifyAllAccountStatuses(container.read(accountServicesProvider), container.read(toastServiceProvider));
const loginFlags = (container: Container) => PLATFORMS.map((id) => container.read(isLoggedInProvider(id)));
const everywhere = (failure: StandInControl['fail'][string]) => ({ fail: { '/*': failure } });

it('asks nobody when nobody is logged in', async () => {
  const { container, standIn } = await openTestAccounts();
  await container.read(accountStatusCheckProvider.future);
  expect(standIn.requests).toEqual([]);
});

it('renews aged cookies at the start, then checks with the new ones and notes who is logged in', async () => {
  const { container, standIn, toasts, logInEverywhere, bilibili, youtube } = await openTestAccounts();
  await logInEverywhere();
  standIn.control.logins.bilibili = 'aged';
  await container.read(accountStatusCheckProvider.future);
  expect(standIn.control.bilibiliSessions.map(({ isReplaced }) => isReplaced)).toEqual([true, false]);
  expect(await bilibili.getCurrentAccount()).toMatchObject({ isLoggedIn: true, userName: '海边的听众', isVip: true });
  expect(await youtube.getCurrentAccount()).toMatchObject({ isLoggedIn: true, userName: 'Harbour Listener' });
  expect(toasts).toEqual([]);
});

it('ends the logins that the services have ended, and says so', async () => {
  const { container, standIn, toasts, secrets, logInEverywhere } = await openTestAccounts();
  await logInEverywhere();
  expect(loginFlags(container)).toEqual([true, true, true]);
  standIn.control.logins = { bilibili: 'expired', netease: 'expired', youtube: 'expired' };
  await container.read(accountStatusCheckProvider.future);
  expect(toasts.map(({ message }) => message.split('\n'))).toEqual([
    ['Bilibili', 'YouTube', 'NetEase Cloud Music'].map((name) => `${name} login has expired, please log in again`),
  ]);
  expect(secrets.entries.size).toBe(0);
  await expect.poll(() => loginFlags(container)).toEqual([false, false, false]);
});

it.each<[string, Partial<StandInControl>]>([
  ['there is no network', { isOffline: true }],
  ['the services are overloaded', everywhere(503)],
  ['the services limit the rate', { fail: { 'www.youtube.com': 429, '/*': { code: -460 } } }],
  ["a hotel's page answers", everywhere({ body: '<h1>Welcome</h1>' })],
])('keeps every login, and reports each check as failed, when %s', async (_, trouble) => {
  const { container, standIn, toasts, secrets, logInEverywhere } = await openTestAccounts();
  await logInEverywhere();
  Object.assign(standIn.control, trouble);
  expect((await verify(container)).failedPlatforms).toEqual(PLATFORMS);
  expect([secrets.entries.size, loginFlags(container), toasts]).toEqual([3, [true, true, true], []]);
});

it('keeps every login when the keyring is locked at the start', async () => {
  const { container, secrets, toasts } = await openTestAccounts();
  for (const id of PLATFORMS) await container.read(accountRepositoryProvider).upsert(id, { isLoggedIn: true });
  const deletion = vi.spyOn(secrets, 'delete');
  secrets.isLocked = true;
  await container.read(accountStatusCheckProvider.future);
  expect((await verify(container)).failedPlatforms).toEqual(PLATFORMS);
  expect([deletion.mock.calls, loginFlags(container), toasts]).toEqual([[], [true, true, true], []]);
});

it('does not end a login that was made while the one before was checked', async () => {
  const { container, standIn, youtube, toasts } = await openTestAccounts();
  await youtube.loginWithCookies(YOUTUBE_COOKIES);
  standIn.control.logins.youtube = 'expired';
  const check = youtube.checkAccountStatus.bind(youtube);
  vi.spyOn(youtube, 'checkAccountStatus').mockImplementation(async () => {
    const result = await check();
    await youtube.loginWithCookies({ ...YOUTUBE_COOKIES, SAPISID: 'new' });
    return result;
  });
  await verify(container);
  expect([await youtube.isLoggedIn(), toasts]).toEqual([true, []]);
});

it('tells once that a membership has ended', async () => {
  const { container, youtube, toasts } = await openTestAccounts();
  await youtube.loginWithCookies(YOUTUBE_COOKIES);
  await container.read(accountRepositoryProvider).upsert('youtube', { isVip: true });
  await verify(container);
  await verify(container);
  expect(toasts).toEqual([{ type: 'info', message: 'YouTube VIP has expired' }]);
});
