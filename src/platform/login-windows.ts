import type { Subscription } from './subscription';

export type LoginWindowEvent =
  /** A new page has begun to arrive. */
  | { readonly kind: 'loading'; readonly url: string }
  /** The page stands, or has changed its address without loading. */
  | { readonly kind: 'loaded'; readonly url: string }
  /** By the person, or because the browser ended; not told after `close`. */
  | { readonly kind: 'closed' };

/** A browser window with a service's own pages. It begins without cookies, and nothing of it outlasts it. */
export interface LoginWindow extends Subscription {
  /** The values of the cookies that would be sent to the address, by name; also of those that scripts can't read. */
  cookies(url: string): Promise<Record<string, string>>;
  /**
   * What an expression gives in the page, as JSON would carry it; a promise is awaited. `url` is where the caller
   * takes the window to be: when it has gone on to another origin, the expression isn't run and this fails.
   */
  evaluate(url: string, expression: string): Promise<unknown>;
  /** Never fails. Disposing does the same. */
  close(): Promise<void>;
}

export interface LoginWindows {
  /** Takes an https address. Events begin after the answer. Fails with a `LoginWindowFailure` when no window opens. */
  open(url: string, onEvent: (event: LoginWindowEvent) => void): Promise<LoginWindow>;
}

export interface LoginWindowFailure extends Error {
  readonly failure: 'loginWindow';
  /** The machine has no browser of the Chromium family, or the one that it has did not start. */
  readonly kind: 'noBrowser' | 'notOpened';
}

export function isLoginWindowFailure(error: unknown): error is LoginWindowFailure {
  return error instanceof Error && 'failure' in error && error.failure === 'loginWindow';
}
