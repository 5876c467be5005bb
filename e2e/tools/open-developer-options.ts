import type { Page } from 'playwright-core';
import type { Texts } from '../../src/i18n/zh-cn';

/** Goes to the developer options as a person does: by seven taps on the version. */
export async function openDeveloperOptions(page: Page, { nav, settings }: Texts): Promise<void> {
  await page.getByRole('navigation').getByRole('button', { name: nav.settings }).click();
  const version = page.getByRole('button', { name: new RegExp(`^${settings.version.title} v`) });
  // At the lower edge, where the toasts come up.
  await version.evaluate((tile) => tile.scrollIntoView({ block: 'end' }));
  const box = await version.boundingBox();
  if (!box) throw new Error('The version is not shown');
  for (let left = 6; left >= 0; left -= 1) {
    await page.mouse.click(box.x + box.width / 2, box.y + box.height / 4);
    if (left === 4) await page.getByText(settings.version.tapToEnableDev({ n: left })).waitFor();
  }
  await page.getByRole('button', { name: settings.developerOptions.title }).click();
  await page.getByRole('heading', { name: settings.developerOptions.debugTools }).waitFor();
}
