import { expect } from 'vitest';
import { it } from './journey';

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
