import { NETEASE_ORIGIN } from '../../../data/sources/netease/netease-config';
import type { Cookies } from '../cookies';
import { isOnDomain } from '../login/is-on-domain';
import type { LandingPage, WebLogin } from '../login/web-login';
import type { NeteaseAccountService } from './netease-account-service';
import { neteaseCredentialsOf } from './netease-credentials';

export class NeteaseWebLogin implements WebLogin {
  readonly startUrl = `${NETEASE_ORIGIN}/#/login`;
  readonly siteUrl = NETEASE_ORIGIN;
  readonly requiredCookies = ['MUSIC_U'];
  readonly #service: NeteaseAccountService;

  constructor(service: NeteaseAccountService) {
    this.#service = service;
  }

  isLandingPage(url: string): boolean {
    return isOnDomain(url, new URL(this.siteUrl).hostname);
  }

  async takeLogin(page: LandingPage): Promise<boolean> {
    return this.takeCookies(await page.cookies());
  }

  async takeCookies(cookies: Cookies): Promise<boolean> {
    const credentials = neteaseCredentialsOf(cookies);
    return credentials !== null && this.#service.loginWithCookiesAndValidate(credentials);
  }
}
