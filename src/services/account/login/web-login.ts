import type { Cookies } from '../cookies';

/** A page of the service's site in the login window. */
export interface LandingPage {
  /** Those of the service's site. */
  cookies(): Promise<Cookies>;
  evaluate(expression: string): Promise<unknown>;
}

/** How a login on a service's own site becomes QOR's. */
export interface WebLogin {
  readonly startUrl: string;
  /** The site whose cookies are the login. */
  readonly siteUrl: string;
  readonly requiredCookies: readonly string[];
  /** Google may refuse the login window, and soon replaces the cookies of a window that stays open. */
  readonly isAtGoogle?: boolean;
  /** Whether somebody who has logged in may arrive there. No other page is read. */
  isLandingPage(url: string): boolean;
  /** False when the page holds no login yet. */
  takeLogin(page: LandingPage): Promise<boolean>;
  /** For cookies from the person's own browser, among them the required ones. False unless the service accepts them. */
  takeCookies(cookies: Cookies): Promise<boolean>;
}

export function missingCookies(login: WebLogin, cookies: Cookies): string[] {
  return login.requiredCookies.filter((name) => !cookies[name]);
}
