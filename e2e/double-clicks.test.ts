import { expect } from 'vitest';
import { it } from './tools/journey';

it('takes the double click of hasty people for one', async ({ qor }) => {
  const page = await qor.open();
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await button('Library').dblclick();
  await button('New Playlist').last().dblclick();
  await page.getByLabel('Playlist name').fill('Evening');
  await button('Create').dblclick();
  await button('Evening 0 tracks').dblclick();
  await page.getByRole('heading', { name: 'Evening' }).waitFor();
  await page.goBack();
  await page.getByRole('heading', { name: 'Library' }).waitFor();
  expect(await page.getByRole('button', { name: /\d tracks$/ }).allInnerTexts()).toEqual(['Evening\n0 tracks']);
});

it('takes out one row at a double click, though the next one comes up under the mouse', async ({ qor }) => {
  const page = await qor.open();
  const main = page.getByRole('main');
  const field = page.getByRole('textbox', { name: 'Search songs' });
  for (const query of ['Ferry', 'Glass', 'Kumo']) {
    await field.fill(query);
    await page.keyboard.press('Enter');
    await page.getByText(/^Online Results/).waitFor();
  }
  for (const title of ['Slow Train to Saturn', 'Glass Garden', 'Glass Garden (Instrumental)']) {
    await main.getByRole('button', { name: `${title} Kumo Drive YouTube` }).click({ button: 'right' });
    await page.getByRole('menuitem', { name: 'Add to queue' }).click();
  }
  // As people click, not as programs do.
  const halves = { clickCount: 2, delay: 60 };

  await page.getByRole('button', { name: 'Clear', exact: true }).click();
  await page.getByRole('button', { name: 'Delete' }).first().click(halves);
  await main.getByRole('button', { name: 'Kumo', exact: true }).waitFor({ state: 'detached' });
  await page.waitForTimeout(200);
  expect(await main.getByRole('button', { name: /^(Kumo|Glass|Ferry)$/ }).allInnerTexts()).toEqual(['Glass', 'Ferry']);

  await page.getByRole('button', { name: 'Queue' }).click();
  await main.getByRole('button', { name: 'Remove from queue' }).first().click(halves);
  await page.waitForTimeout(200);
  expect(await main.getByRole('button', { name: 'Kumo Drive' }).count()).toBe(2);
});
