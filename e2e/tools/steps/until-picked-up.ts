import type { Page } from 'playwright-core';

/**
 * What was picked up with the space bar says where it is, and listens to the arrow keys only after a timer. A busy
 * machine may fire that later than the next press.
 */
export async function untilPickedUp(page: Page): Promise<void> {
  await page.evaluate(() => new Promise((resolve) => setTimeout(resolve)));
}
