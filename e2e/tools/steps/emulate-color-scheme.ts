import type { Page } from 'playwright-core';

/** As the system's setting does, for all windows at once: the lyrics window follows the main one. */
export async function emulateColorScheme(page: Page, colorScheme: 'light' | 'dark'): Promise<void> {
  for (const window of page.context().pages()) await window.emulateMedia({ colorScheme });
}
