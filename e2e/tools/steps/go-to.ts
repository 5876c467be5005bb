import type { Page } from 'playwright-core';

/** Presses a destination and waits until the page before has gone, which stays for a moment and may have like rows. */
export async function goTo(page: Page, name: string): Promise<void> {
  const destination = page.getByRole('navigation').getByRole('button', { name });
  await destination.click();
  await destination.and(page.locator('[aria-current=page]')).waitFor();
  await page.locator('main > [inert]').first().waitFor({ state: 'detached' });
}
