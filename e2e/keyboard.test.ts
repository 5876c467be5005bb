import { expect } from 'vitest';
import { it } from './tools/journey';

it('puts the queue in order by keyboard, and pauses with the space bar', async ({ qor }) => {
  const page = await qor.open();
  const main = page.getByRole('main');
  const bar = page.getByRole('region', { name: 'Now playing' });
  const queue = main.getByRole('button', { name: 'Kumo Drive' });

  await page.getByRole('textbox', { name: 'Search songs' }).fill('Kumo');
  await page.keyboard.press('Enter');
  for (const title of ['Slow Train to Saturn', 'Glass Garden', 'Glass Garden (Instrumental)']) {
    await main.getByRole('button', { name: `${title} Kumo Drive YouTube` }).click({ button: 'right' });
    await page.getByRole('menuitem', { name: 'Add to queue' }).click();
  }
  await page.getByRole('button', { name: 'Queue' }).click();

  // A click plays and leaves the space bar to the music.
  await queue.nth(1).click();
  const pause = bar.getByRole('button', { name: 'Pause' });
  await pause.waitFor();
  await page.keyboard.press('Space');
  await bar.getByRole('button', { name: 'Play', exact: true }).waitFor();
  await page.keyboard.press('Space');
  await pause.waitFor();

  // A row that was reached by keyboard is picked up.
  await page.keyboard.press('Tab');
  await queue.nth(0).focus();
  for (const key of ['Space', 'ArrowDown', 'ArrowDown', 'Space']) {
    await page.keyboard.press(key);
    await page.waitForTimeout(100);
  }
  expect(await queue.allInnerTexts()).toEqual([
    expect.stringContaining('Glass Garden'),
    expect.stringContaining('Glass Garden (Instrumental)'),
    expect.stringContaining('Slow Train to Saturn'),
  ]);
  expect(await page.evaluate(() => document.activeElement?.textContent)).toContain('Slow Train to Saturn');
  expect(await pause.count()).toBe(1);
});
