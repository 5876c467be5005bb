import { copyFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { Qor } from '../e2e/qor';
import type { OpenDatabase } from '../src/data/database/database';
import { trackSchema } from '../src/data/database/schemas/track-schema';
import { PlaylistDownloadInfo } from '../src/data/models/playlist-download-info';
import { Track } from '../src/data/models/track';
import { QueueRepository } from '../src/data/repositories/queue-repository';
import { audioFile } from '../stand-in/audio';
import { songs } from '../stand-in/songs';
import { prepareLibrary } from './prepared-library';
import { median, type Print } from './timing';

const TRACKS = 10_000;
const FRAMES = 240;
const PRESSES = 9;

/** What a long queue costs the window: frames while it is scrolled, and how long "next" holds the page up. */
export async function benchLongQueue(print: Print): Promise<void> {
  const qor = await Qor.prepare();
  await prepareLibrary(qor.folder, (database) => fillQueue(database, qor.folder));
  const page = await qor.open();
  await page.getByRole('navigation').getByText('Queue').click();
  await page.locator('[data-index]').first().waitFor();
  // The other pages are loaded meanwhile.
  await page.waitForTimeout(3000);

  print(`queue of ${TRACKS} rows, time between ${FRAMES} frames; late is above 32 ms`);
  for (const [name, rowsPerFrame] of Object.entries({ 'at rest': 0, scrolled: 1, 'scrolled wildly': 50 })) {
    const spans = await page.evaluate(scroll, { rowsPerFrame, frames: FRAMES });
    const late = spans.filter((span) => span > 32).length;
    print(`  ${name}: ${median(spans).toFixed(0)} ms, the longest ${Math.max(...spans).toFixed(0)} ms, ${late} late`);
  }
  const blocks: number[] = [];
  for (let press = 0; press < PRESSES; press += 1) blocks.push(await pressNext(page));
  print(`next holds the page up for ${median(blocks).toFixed(0)} ms at most`);
  await qor.dispose();
}

/** Runs in the page. */
async function scroll({ rowsPerFrame, frames }: { rowsPerFrame: number; frames: number }): Promise<number[]> {
  const list = document.querySelector('[data-virtuoso-scroller]') as HTMLElement;
  const rowHeight = (document.querySelector('[data-index]') as HTMLElement).offsetHeight;
  const nextFrame = () => new Promise<number>(requestAnimationFrame);
  const spans: number[] = [];
  let before = await nextFrame();
  for (let frame = 0; frame < frames; frame += 1) {
    list.scrollTop += rowsPerFrame * rowHeight;
    const now = await nextFrame();
    spans.push(now - before);
    before = now;
  }
  return spans;
}

async function pressNext(page: Page): Promise<number> {
  const block = page.evaluate(longestBlock);
  await page.getByRole('button', { name: 'Next' }).click();
  return block;
}

/** Runs in the page. The longest time within a second in which nothing else had a chance. */
async function longestBlock(): Promise<number> {
  const { port1, port2 } = new MessageChannel();
  const end = performance.now() + 1000;
  let longest = 0;
  for (let before = performance.now(); before < end; ) {
    await new Promise((resolve) => {
      port1.onmessage = resolve;
      port2.postMessage(null);
    });
    const now = performance.now();
    longest = Math.max(longest, now - before);
    before = now;
  }
  return longest;
}

/** They share one file, so that each of them plays at once. */
async function fillQueue(database: OpenDatabase, folder: string): Promise<void> {
  const [song] = songs;
  if (!song) return;
  const downloadPath = join(folder, 'song.m4a');
  await copyFile(await audioFile(song, 'm4a'), downloadPath);
  const tracks = Array.from(
    { length: TRACKS },
    (_, index) =>
      new Track({
        sourceType: 'youtube',
        sourceId: `queued-${index}`,
        title: `${song.title} ${index}`,
        artist: song.artists.join(', '),
        durationMs: song.durationMs,
        thumbnailUrl: `https://i.ytimg.com/vi/${index % 100}/hqdefault.jpg`,
        playlistInfo: [new PlaylistDownloadInfo({ playlistId: 0, downloadPath })],
      }),
  );
  const queues = new QueueRepository(database);
  const queue = await queues.getOrCreate();
  queue.trackIds = await database.collection(trackSchema).putMany(tracks);
  await queues.save(queue);
}
