import { type Browser, type BrowserContext, chromium } from 'playwright-core';
import { findBrowser } from '../../host/window/find-browser';
import { PATIENCE_MS } from '../../testing/patience';

/** The browser of this machine, without a screen. As in QOR's own window, sound needs no click. */
export async function launchBrowser(): Promise<Browser> {
  return patient(
    await chromium.launch({
      executablePath: findBrowser() ?? '',
      args: ['--autoplay-policy=no-user-gesture-required'],
      timeout: PATIENCE_MS,
    }),
  );
}

/** A browser that QOR has opened. */
export async function connectToBrowser(address: string): Promise<Browser> {
  return patient(await chromium.connectOverCDP(address, { timeout: PATIENCE_MS }));
}

/** Left to itself, Playwright waits 30 s. */
function patient(browser: Browser): Browser {
  const wait = (context: BrowserContext) => context.setDefaultTimeout(PATIENCE_MS);
  browser.contexts().forEach(wait);
  return browser.on('context', wait);
}
