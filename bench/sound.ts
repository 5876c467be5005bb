import { copyFile, mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { Qor } from '../e2e/qor';
import type { OpenDatabase } from '../src/data/database/database';
import { playlistSchema } from '../src/data/database/schemas/playlist-schema';
import { trackSchema } from '../src/data/database/schemas/track-schema';
import { Playlist } from '../src/data/models/playlist';
import { PlaylistDownloadInfo } from '../src/data/models/playlist-download-info';
import { Track } from '../src/data/models/track';
import { audioFile } from '../stand-in/audio';
import { playableSongs, prepareLibrary, queueSongs } from './prepared-library';
import { median, type Print } from './timing';

interface Wait {
  readonly ms: number;
  /** What an audio element needs that is given the same address. */
  readonly aloneMs: number;
}

/** From the press on a search result until it sounds, beside an audio element that is given the same address. */
export async function benchSound(print: Print): Promise<void> {
  const qor = await Qor.prepare();
  await prepareLibrary(qor.folder, async (database) => {
    await addDownloads(database, qor.folder);
    await queueSongs(database);
  });
  const page = await qor.open();
  await page.getByRole('navigation').getByText('Search').click();
  for (const service of ['Bilibili', 'YouTube', 'NetEase Cloud Music']) {
    await chooseService(service);
    // The stand-in composes its songs when they are first played.
    await playEach();
    await page.reload();
    await chooseService(service);
    report(`${service}, a fresh stream`, await playEach());
    report(`${service}, a stream that was played before`, await playEach());
  }
  await chooseService('All Sources');
  report('a downloaded file', await playEach('Downloaded '));
  report('the next song', await playNextOnes(page));
  await qor.dispose();

  async function chooseService(service: string): Promise<void> {
    await page.getByRole('button', { name: service, exact: true }).click();
  }

  async function playEach(prefix = ''): Promise<Wait[]> {
    const waits: Wait[] = [];
    for (const { title } of playableSongs) waits.push(await findAndPlay(page, prefix + title));
    return waits;
  }

  function report(name: string, waits: readonly Wait[]): void {
    const more = median(waits.map(({ ms, aloneMs }) => ms - aloneMs));
    print(`${name}: ${median(waits.map(({ ms }) => ms)).toFixed(0)} ms, ${more.toFixed(0)} ms more than the element`);
  }
}

async function playNextOnes(page: Page): Promise<Wait[]> {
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
      await Promise.all([play.call(this), opening]);
      resolve(this);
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

async function addDownloads(database: OpenDatabase, folder: string): Promise<void> {
  const downloads = join(folder, 'downloads');
  await mkdir(downloads);
  const tracks = playableSongs.map(async (song, index) => {
    const path = join(downloads, `${index}.m4a`);
    await copyFile(await audioFile(song, 'm4a'), path);
    const playlistInfo = [new PlaylistDownloadInfo({ playlistId: 1, playlistName: 'Downloaded', downloadPath: path })];
    return new Track({
      sourceType: 'youtube',
      sourceId: `downloaded-${index}`,
      title: `Downloaded ${song.title}`,
      playlistInfo,
    });
  });
  const trackIds = await database.collection(trackSchema).putMany(await Promise.all(tracks));
  await database.collection(playlistSchema).putMany([new Playlist({ id: 1, name: 'Downloaded', trackIds })]);
}
