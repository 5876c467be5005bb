import { Logger } from '../../../core/logging/logger';
import {
  isLoginWindowFailure,
  type LoginWindow,
  type LoginWindowEvent,
  type LoginWindows,
} from '../../../platform/login-windows';
import { missingCookies, type WebLogin } from './web-login';

const log = new Logger('LoginWindowSession');

export type LoginWindowStatus = 'opening' | 'waiting' | 'loggingIn' | 'loggedIn' | 'closed' | 'noBrowser' | 'notOpened';

export interface LoginWindowListener {
  onStatus(status: LoginWindowStatus): void;
  /** The window stays open, and its next page is tried again. */
  onFailure(error: unknown): void;
}

/** Opens a login window and watches its pages until one of them holds a login. */
export class LoginWindowSession {
  readonly #login: WebLogin;
  readonly #listener: LoginWindowListener;
  readonly #window: Promise<LoginWindow | null>;
  /** The page that has loaded last and was not looked at yet. */
  #unreadUrl: string | null = null;
  #isProcessing = false;
  #isWindowClosed = false;
  #isEnded = false;

  constructor(windows: LoginWindows, login: WebLogin, listener: LoginWindowListener) {
    this.#login = login;
    this.#listener = listener;
    this.#window = this.#open(windows);
  }

  /** Closes the window, and with it goes all that its pages have stored. The listener hears nothing more. */
  async end(): Promise<void> {
    if (this.#isEnded) return;
    this.#isEnded = true;
    const window = await this.#window;
    window?.[Symbol.dispose]();
  }

  async #open(windows: LoginWindows): Promise<LoginWindow | null> {
    try {
      const window = await windows.open(this.#login.startUrl, (event) => this.#hear(event));
      this.#tell('waiting');
      return window;
    } catch (error) {
      log.error('The login window did not open', error);
      this.#tell(isLoginWindowFailure(error) ? error.kind : 'notOpened');
      return null;
    }
  }

  #hear(event: LoginWindowEvent): void {
    this.#isWindowClosed ||= event.kind === 'closed';
    this.#unreadUrl = event.kind === 'loaded' && this.#login.isLandingPage(event.url) ? event.url : null;
    if (!this.#isProcessing) void this.#process();
  }

  /** One page at a time. One that loads meanwhile is read next, for it may be the one with the login. */
  async #process(): Promise<void> {
    this.#isProcessing = true;
    while (this.#unreadUrl !== null && !this.#isEnded) {
      const url = this.#unreadUrl;
      this.#unreadUrl = null;
      if (await this.#read(url)) {
        this.#tell('loggedIn');
        return this.end();
      }
    }
    this.#isProcessing = false;
    this.#tell(this.#isWindowClosed ? 'closed' : 'waiting');
  }

  async #read(url: string): Promise<boolean> {
    const window = await this.#window;
    if (!window) return false;
    try {
      return await this.#login.takeLogin({
        cookies: async () => {
          const cookies = await window.cookies(this.#login.siteUrl);
          if (missingCookies(this.#login, cookies).length === 0) this.#tell('loggingIn');
          return cookies;
        },
        evaluate: (expression) => window.evaluate(url, expression),
      });
    } catch (error) {
      if (this.#isEnded || this.#isWindowClosed) log.warning(`The window was closed during the login: ${error}`);
      else this.#listener.onFailure(error);
      return false;
    }
  }

  #tell(status: LoginWindowStatus): void {
    if (!this.#isEnded) this.#listener.onStatus(status);
  }
}
