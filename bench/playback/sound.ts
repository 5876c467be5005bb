import { copyFile, mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { playlistSchema } from '../../src/data/database/schemas/playlist-schema';
import { trackSchema } from '../../src/data/database/schemas/track-schema';
import { Playlist } from '../../src/data/models/playlist';
import { PlaylistDownloadInfo } from '../../src/data/models/playlist-download-info';
import { Track } from '../../src/data/models/track';
import { audioFile } from '../../stand-in/music/audio';
import { type Library, measureInQor, playableSongs, queueSongs } from '../tools/prepared-library';
import { median, type Print } from '../tools/timing';

interface Wait {
  readonly ms: number;
  /** What an audio element needs that is given the same address. */
  readonly aloneMs: number;
}

/** From the press on a search result until it sounds, beside an audio element that is given the same address. */
export async function benchSound(print: Print): Promise<void> {
  await measureInQor(fillLibrary, async (page) => {
    await page.getByRole('navigation').getByText('Search').click();
    for (const service of ['Bilibili', 'YouTube', 'NetEase Cloud Music']) {
      await choose(page, service);
      // The stand-in composes its songs when they are first played.
      await playEach(page);
      await page.reload();
      await choose(page, service);
      print(`${service}, a fresh stream: ${described(await playEach(page))}`);
      print(`${service}, a stream that was played before: ${described(await playEach(page))}`);
    }
    await choose(page, 'All Sources');
    print(
      `a downloaded file: ${described(
        await playEach(
          page,
          playableSongs.map((_, index) => downloadedTitle(index)),
        ),
      )}`,
    );
    print(`the next song: ${described(await playNextOnes(page))}`);
  });
}

function described(waits: readonly Wait[]): string {
  const more = median(waits.map(({ ms, aloneMs }) => ms - aloneMs));
  return `${median(waits.map(({ ms }) => ms)).toFixed(0)} ms, ${more.toFixed(0)} ms more than the element`;
}

async function choose(page: Page, service: string): Promise<void> {
  await page.getByRole('button', { name: service, exact: true }).click();
}

async function playEach(page: Page, titles = playableSongs.map(({ title }) => title)): Promise<Wait[]> {
  const waits: Wait[] = [];
  for (const title of titles) waits.push(await findAndPlay(page, title));
  return waits;
}

async function playNextOnes(page: Page): Promise<Wait[]> {
  // Back to the queue, which goes on where it was left.
  await page.getByRole('button', { name: 'Next' }).click();
  await page.locator('.player-bar').getByText('Queued').waitFor();
  await page.waitForTimeout(1000);
  const waits: Wait[] = [];
  for (let song = 0; song < playableSongs.length; song += 1) {
    waits.push(await page.getByRole('button', { name: 'Next' }).evaluate(pressAndListen));
    // Most people hear a song for at least a moment before they want the next one.
    await page.waitForTimeout(1000);
  }
  return waits;
}

async function findAndPlay(page: Page, title: string): Promise<Wait> {
  const field = page.getByRole('search').getByRole('textbox');
  await field.fill(title);
  await field.press('Enter');
  const result = page.locator('button[data-row-focus]', { hasText: title }).first();
  await result.waitFor();
  await page.waitForLoadState('networkidle');
  return result.evaluate(pressAndListen);
}

/** Runs in the page. */
async function pressAndListen(row: Element): Promise<Wait> {
  const { play } = HTMLMediaElement.prototype;
  const { resume } = AudioContext.prototype;
  let opening: Promise<void> | undefined;
  // Where the page plays through an output of its own, that has to be open too.
  AudioContext.prototype.resume = function () {
    opening = resume.call(this);
    return opening;
  };
  const start = performance.now();
  const playing = new Promise<HTMLMediaElement>((resolve) => {
    HTMLMediaElement.prototype.play = async function () {
      // It keeps the system's media controls, and may have let go of its source by the time it plays.
      const isSilence = this.src.startsWith('blob:');
      await Promise.all([play.call(this), opening]);
      if (!isSilence) resolve(this);
    };
  });
  (row as HTMLElement).click();
  const { currentSrc } = await playing;
  const ms = performance.now() - start;
  HTMLMediaElement.prototype.play = play;
  AudioContext.prototype.resume = resume;

  await new Promise((resolve) => setTimeout(resolve, 200));
  const startAlone = performance.now();
  // The browser remembers nothing of an address that it sees for the first time.
  const element = new Audio(`${currentSrc}?alone`);
  await element.play();
  const aloneMs = performance.now() - startAlone;
  element.removeAttribute('src');
  element.load();
  return { ms, aloneMs };
}

/** Not the song's own, or a search for that would find the file before the stream. */
function downloadedTitle(index: number): string {
  return `Downloaded ${index}`;
}

async function fillLibrary(library: Library): Promise<void> {
  const { database, folder } = library;
  await queueSongs(library);
  const downloads = join(folder, 'downloads');
  await mkdir(downloads);
  const tracks = playableSongs.map(async (song, index) => {
    const path = join(downloads, `${index}.m4a`);
    await copyFile(await audioFile(song, 'm4a'), path);
    const playlistInfo = [new PlaylistDownloadInfo({ playlistId: 1, playlistName: 'Downloaded', downloadPath: path })];
    return new Track({
      sourceType: 'youtube',
      sourceId: `downloaded-${index}`,
      title: downloadedTitle(index),
      playlistInfo,
    });
  });
  const trackIds = await database.collection(trackSchema).putMany(await Promise.all(tracks));
  await database.collection(playlistSchema).putMany([new Playlist({ id: 1, name: 'Downloaded', trackIds })]);
}
