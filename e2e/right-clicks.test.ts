import type { Locator } from 'playwright-core';
import { expect } from 'vitest';
import { it } from './tools/journey';
import { goTo } from './tools/steps/go-to';

it("leaves the browser's menu to text fields and selected text", async ({ qor }) => {
  const page = await qor.open();
  const menusOpened = await page.evaluateHandle(() => {
    const opened: boolean[] = [];
    addEventListener('contextmenu', (event) => opened.push(!event.defaultPrevented));
    return opened;
  });
  const rightClick = (place: Locator) => place.click({ button: 'right' });
  await rightClick(page.getByRole('textbox', { name: 'Search songs' }));
  await goTo(page, 'Settings');
  const heading = page.getByRole('heading', { name: 'Settings' });
  await rightClick(heading);
  await heading.dblclick();
  await rightClick(heading);
  await rightClick(page.getByRole('button', { name: 'Home', exact: true }));
  expect(await menusOpened.jsonValue()).toEqual([true, false, true, false]);
});
