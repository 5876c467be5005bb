import type { Page } from 'playwright-core';

/** Changes all windows, because `page` may be the lyrics window, which takes its theme from the main one. */
export async function emulateColorScheme(page: Page, colorScheme: 'light' | 'dark'): Promise<void> {
  for (const window of page.context().pages()) await window.emulateMedia({ colorScheme });
}
