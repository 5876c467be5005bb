import { type Browser, chromium } from 'playwright-core';
import { findBrowser } from '../../host/window/find-browser';

/** The browser of this machine, without a screen. As in QOR's own window, sound needs no click. */
export function launchBrowser(): Promise<Browser> {
  return chromium.launch({
    executablePath: findBrowser() ?? '',
    args: ['--autoplay-policy=no-user-gesture-required'],
  });
}
