import { expect } from 'vitest';
import { it } from './tools/journey';

it('gets past a song whose stream is gone', async ({ qor }) => {
  qor.standIn.control.fail = { '*.googlevideo.com': 404 };
  const page = await qor.open({ viewport: { width: 1280, height: 1600 } });
  const main = page.getByRole('main');
  await page.getByRole('textbox', { name: 'Search songs' }).fill('Kumo');
  await page.keyboard.press('Enter');
  for (const song of [
    'Glass Garden Kumo Drive Bilibili',
    'Slow Train to Saturn Kumo Drive YouTube',
    'Glass Garden (Instrumental) Kumo Drive Bilibili',
  ]) {
    await main.getByRole('button', { name: song }).click({ button: 'right' });
    await page.getByRole('menuitem', { name: 'Add to queue' }).click();
  }
  await page.getByRole('button', { name: 'Queue' }).click();
  await main.getByRole('button', { name: 'Glass Garden' }).first().click();

  const bar = page.getByRole('region', { name: 'Now playing' });
  const progress = bar.getByRole('slider', { name: 'Playback progress' });
  const seconds = async () => Number(await progress.getAttribute('aria-valuenow'));
  await expect.poll(seconds, { timeout: 15_000 }).toBeGreaterThan(0);
  await progress.press('End');
  await page.getByText(/Cannot play "Slow Train to Saturn".*, skipped/).waitFor();
  await bar.getByRole('button', { name: 'Open player Glass Garden (Instrumental)' }).waitFor();
  await expect.poll(seconds, { timeout: 15_000 }).toBeGreaterThan(0);
});
