import {
  bilibiliAccountServiceProvider,
  neteaseAccountServiceProvider,
  youtubeAccountServiceProvider,
} from '../src/services/account/account-services';
import { bilibiliCredentialsOf } from '../src/services/account/bilibili/bilibili-credentials';
import { parseSetCookieHeaders } from '../src/services/account/cookies';
import type { Container } from '../src/state/container';
import { beginSession, cookiesOf, refreshTokenOf } from '../stand-in/bilibili/bilibili-account';
import type { StandIn } from '../stand-in/server';

export const YOUTUBE_COOKIES = { SAPISID: 'sapisid', '__Secure-1PSID': 'first', '__Secure-3PSID': 'third' };

export async function logInEverywhere(container: Container, { control }: StandIn): Promise<void> {
  const session = beginSession(control);
  const cookies = parseSetCookieHeaders(cookiesOf(session)) ?? {};
  await container
    .read(bilibiliAccountServiceProvider)
    .loginWithCookies(bilibiliCredentialsOf(cookies, refreshTokenOf(session)));
  await container.read(youtubeAccountServiceProvider).loginWithCookies(YOUTUBE_COOKIES);
  await container
    .read(neteaseAccountServiceProvider)
    .loginWithCookiesAndValidate({ musicU: 'member', csrf: '', userId: null });
}
