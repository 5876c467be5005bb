import { expect, it } from 'vitest';
import type { Failure } from '../../../../stand-in/failures';
import { openTestAccounts } from '../../../../testing/test-accounts';

const POLL = '/eapi/login/qrcode/client/login';
const STATUS = '/api/nuser/account/get';

it('follows a code from waiting to a login that names the person', async () => {
  const { netease, poll } = await openTestAccounts();
  expect((await poll(netease, 3)).map(({ status }) => status)).toEqual(['waiting', 'scanned', 'success']);
  expect(await netease.getCurrentAccount()).toMatchObject({ isLoggedIn: true, userId: '41001', isVip: true });
});

it.each([
  [{ code: 803, cookie: 'MUSIC_U=a; Path=/;__csrf_token=b' }, 'success', 'MUSIC_U=a; __csrf=b; os=pc; deviceId=qor'],
  [{ code: 803, cookie: '__csrf=b' }, 'expired', null],
  [{ code: 8821, message: '需要行为验证码验证' }, 'refused', null],
  [{ code: 8810 }, 'refused', null],
  [{ code: 502 }, 'waiting', null],
])('takes the answer %j for "%s"', async (body, status, cookie) => {
  const { netease, standIn, poll } = await openTestAccounts();
  standIn.control.fail = { [POLL]: { body } };
  expect(await poll(netease)).toMatchObject([{ status }]);
  expect(await netease.getAuthCookieString()).toBe(cookie);
});

it.each<[Failure, string]>([
  [{ status: 500 }, 'valid'],
  [{ code: 301 }, 'invalid'],
  [{ code: 401 }, 'invalid'],
  [{ body: { code: 200, account: null, profile: null } }, 'invalid'],
  [{ code: 405 }, 'error'],
])('calls a login for which the first path answers %j "%s"', async (failure, status) => {
  const { netease, standIn, logInEverywhere } = await openTestAccounts();
  await logInEverywhere();
  standIn.control.fail = { [STATUS]: failure };
  expect((await netease.checkAccountStatus()).status).toBe(status);
});

it('leaves the earlier login exactly as it was when a new one is refused or cannot be stored', async () => {
  const { netease, standIn, secrets, clock, logInEverywhere } = await openTestAccounts();
  await logInEverywhere();
  const snapshot = async () => [
    [...secrets.entries],
    await netease.getCurrentAccount(),
    await netease.getAuthHeaders(),
  ];
  const before = await snapshot();
  await clock.advance(1000);
  const other = { musicU: 'free', csrf: '', userId: null };
  standIn.control.fail = { [STATUS]: { code: 301, times: 1 } };
  expect(await netease.loginWithCookiesAndValidate(other)).toBe(false);
  secrets.isLocked = true;
  await expect(netease.loginWithCookiesAndValidate(other)).rejects.toThrow('locked');
  expect(await snapshot()).toEqual(before);
});
