import type { Page } from 'playwright-core';
import type { Texts } from '../../../src/i18n/zh-cn';
import { goTo } from './go-to';

/** Goes to the developer options as a person does: by seven taps on the version. */
export async function openDeveloperOptions(page: Page, { nav, settings }: Texts): Promise<void> {
  await goTo(page, nav.settings);
  const version = page.getByRole('button', { name: new RegExp(`^${settings.version.title} v`) });
  // At the lower edge, where the toasts come up.
  await version.evaluate((tile) => tile.scrollIntoView({ block: 'end' }));
  const box = await version.boundingBox();
  if (!box) throw new Error('The version is not shown');
  for (let tap = 0; tap < 7; tap += 1) await page.mouse.click(box.x + box.width / 2, box.y + box.height / 4);
  await page.getByRole('button', { name: settings.developerOptions.title }).click();
  await page.getByRole('heading', { name: settings.developerOptions.debugTools }).waitFor();
}
