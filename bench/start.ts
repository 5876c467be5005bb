import { gzipSync } from 'node:zlib';
import type { Page } from 'playwright-core';
import { launchBrowser } from '../e2e/tools/launch-browser';
import { printedAddress, removeFolder, runQor, temporaryFolder } from '../e2e/tools/run-qor';
import { fillLargeLibrary } from './library';
import { prepareLibrary } from './prepared-library';
import { median, type Print } from './timing';

const ROUNDS = 7;

interface Start {
  /** Since the start of the host. */
  readonly paintedMs: number;
  readonly usableMs: number;
  readonly compressedBytes: number;
}

/** What a start with a large library adds to the start of the browser. */
export async function benchStart(print: Print): Promise<void> {
  const folder = await temporaryFolder();
  await prepareLibrary(folder, ({ database }) => fillLargeLibrary(database));
  const starts: Start[] = [];
  for (let round = 0; round < ROUNDS; round += 1) starts.push(await start(folder));
  await removeFolder(folder);
  const middle = (field: keyof Start) => median(starts.map((start) => start[field]));
  print(`start with a large library, beside the browser's own start (median of ${ROUNDS})`);
  print(`  first paint: ${middle('paintedMs').toFixed(0)} ms`);
  print(`  first playlists to press: ${middle('usableMs').toFixed(0)} ms`);
  print(`  loaded for it, compressed: ${(middle('compressedBytes') / 1000).toFixed(0)} kB`);
}

async function start(folder: string): Promise<Start> {
  const browser = await launchBrowser();
  const page = await browser.newPage({ locale: 'en' });
  const load = sumOfLoad(page);
  const startedAt = Date.now();
  const qor = runQor(folder, ['--no-window'], { program: 'scripts/start.mjs' });
  const address = await printedAddress(qor);
  const usableAt = page.waitForFunction(timeOfFirstPlaylist, undefined, { polling: 'raf' });
  await page.goto(address);
  const usableMs = Number(await (await usableAt).jsonValue()) - startedAt;
  const paintedMs = (await page.evaluate(timeOfFirstPaint)) - startedAt;
  const compressedBytes = await load();
  await browser.close();
  qor.process.kill('SIGTERM');
  await qor.ended;
  return { paintedMs, usableMs, compressedBytes };
}

function sumOfLoad(page: Page): () => Promise<number> {
  const sizes: Promise<number>[] = [];
  page.on('response', (response) => {
    // The entrance has given way to the page before its few bytes can be read.
    if (response.ok() && new URL(response.url()).pathname !== '/enter')
      sizes.push(response.body().then((body) => gzipSync(body).length));
  });
  return async () => {
    // What is loaded ahead from now on would still be read when the browser closes.
    page.removeAllListeners('response');
    return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
  };
}

/** Runs in the page. */
function timeOfFirstPlaylist(): number | undefined {
  const isThere = [...document.querySelectorAll('main button')].some(({ textContent }) =>
    /^Playlist/.test(textContent),
  );
  return isThere ? performance.timeOrigin + performance.now() : undefined;
}

/** Runs in the page. */
function timeOfFirstPaint(): number {
  return performance.timeOrigin + (performance.getEntriesByName('first-contentful-paint')[0]?.startTime ?? Number.NaN);
}
