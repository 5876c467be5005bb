import type { Page } from 'playwright-core';
import { measureInQor, queueSongs } from '../tools/prepared-library';
import type { Print } from '../tools/timing';

const ROUNDS = 5;
const TRACKS_A_ROUND = 50;

/** What the page keeps of the tracks that it has played. The first round fills its caches. */
export async function benchEndurance(print: Print): Promise<void> {
  await measureInQor(queueSongs, async (page) => {
    for (let round = 1; round <= ROUNDS; round += 1) {
      for (let track = 0; track < TRACKS_A_ROUND; track += 1) await playNext(page);
      print(`after ${round * TRACKS_A_ROUND} tracks: ${await memory(page)}`);
    }
  });
}

async function playNext(page: Page): Promise<void> {
  const button = page.getByRole('button', { name: 'Next' });
  await button.click();
  await page.getByRole('button', { name: 'Pause' }).and(page.locator('[aria-busy=false]')).waitFor();
}

async function memory(page: Page): Promise<string> {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  await session.send('HeapProfiler.collectGarbage');
  const { metrics } = await session.send('Performance.getMetrics');
  await session.detach();
  const metric = (name: string) => metrics.find((candidate) => candidate.name === name)?.value ?? Number.NaN;
  return `${(metric('JSHeapUsedSize') / 1024 / 1024).toFixed(1)} MiB, ${metric('Nodes')} elements`;
}
