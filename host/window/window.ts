import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { OPEN_LYRICS_WINDOW } from '../../src/platform/page';
import type { Warn } from '../system/warnings';
import { prepareProfile, windowProfileFolder } from './profile';
import { ANSWERS_WITHIN_MS, SteeredBrowser } from './steered-browser';

const FLAGS = [
  // Music plays on while the window is hidden, and starts without a click after a restart.
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  '--autoplay-policy=no-user-gesture-required',
  // The host keeps the pictures itself, and each start has a new address.
  '--disk-cache-size=33554432',
];

/** Where the window begins, and the cookie that its browser needs there. */
export interface WindowEntry {
  readonly address: string;
  readonly cookie: { readonly name: string; readonly value: string };
}

/** QOR's own window: a browser without its frame, with a profile of its own. */
export class AppWindow {
  /** Tells whether there ever was a window. */
  readonly closed: Promise<boolean>;
  readonly hasCookie: Promise<void>;
  readonly #browser: SteeredBrowser;
  readonly #warn: Warn;
  readonly #cache: string;
  #targetId: string | undefined;

  static async open(program: string, entry: WindowEntry, dataFolder: string, warn: Warn): Promise<AppWindow> {
    const profile = await windowProfileFolder(dataFolder, program);
    await prepareProfile(profile, entry.address).catch((error) => warn(`The window forgets its size: ${error}`));
    return new AppWindow(program, entry, profile, warn);
  }

  private constructor(program: string, { address, cookie }: WindowEntry, profile: string, warn: Warn) {
    this.#warn = warn;
    this.#cache = join(profile, 'cache');
    const flags = [...FLAGS, `--disk-cache-dir=${this.#cache}`, `--app=${address}`];
    const browser = new SteeredBrowser(program, profile, flags);
    this.#browser = browser;
    browser.on<{ targetInfo: { targetId: string; type: string } }>('Target.targetCreated', ({ targetInfo }) => {
      if (targetInfo.type === 'page') this.#targetId ??= targetInfo.targetId;
    });
    this.hasCookie = browser.tell('Storage.setCookies', {
      cookies: [{ ...cookie, url: address, path: '/', httpOnly: true, sameSite: 'Strict' }],
    });
    this.closed = new Promise((resolve) => {
      // The browser may live on: some systems keep one without windows, and its keys open others.
      browser.on<{ targetId: string }>('Target.targetDestroyed', ({ targetId }) => {
        if (targetId === this.#targetId) resolve(true);
      });
      browser.ended.then(() => resolve(this.#targetId !== undefined));
      // Where a policy forbids to steer browsers, one shows an empty window and never answers.
      const late = setTimeout(() => {
        // First, for one that answers yet would pass for a window that the person closed.
        resolve(false);
        browser.close();
      }, ANSWERS_WITHIN_MS);
      this.hasCookie.then(() => clearTimeout(late));
    });
    browser.tell('Target.setDiscoverTargets', { discover: true });
  }

  /** Brings it in front of other windows. */
  show(): void {
    if (this.#targetId) this.#browser.tell('Target.activateTarget', { targetId: this.#targetId });
  }

  /** Answers whether it is open. A page opens windows only after a press, which the browser can feign. */
  async openLyricsWindow(): Promise<boolean> {
    const browser = this.#browser;
    try {
      const { sessionId } = await browser.ask<{ sessionId: string }>('Target.attachToTarget', {
        targetId: this.#targetId,
        flatten: true,
      });
      const call = { expression: `${OPEN_LYRICS_WINDOW}()`, userGesture: true, awaitPromise: true };
      const { result } = await browser.ask<{ result: { value?: unknown } }>('Runtime.evaluate', call, sessionId);
      await browser.tell('Target.detachFromTarget', { sessionId });
      return result.value === true;
    } catch (error) {
      this.#warn(`The lyrics window stays closed: ${error}`);
      return false;
    }
  }

  /** Ends its browser, with all windows. */
  async close(): Promise<void> {
    await this.#browser.close();
    // No later start could use these copies, nor clear them with the other pictures.
    await rm(this.#cache, { recursive: true, force: true }).catch((error) => this.#warn(`The cache stays: ${error}`));
  }
}
