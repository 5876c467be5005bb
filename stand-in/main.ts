import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { defaultDataFolder } from '../host/folders';
import { HELP, parseOptions } from '../host/options';
import { runHost } from '../host/run-host';
import { audioFile } from './audio';
import { fillLibrary } from './demo-library';
import { startStandIn } from './server';
import { songs } from './songs';

const built = (path: string) => new URL(path, import.meta.url);

/** QOR with invented songs, a library of its own and no internet. */
async function demonstrate(): Promise<void> {
  const options = parseOptions(['--data', `${defaultDataFolder()}-demo`, ...process.argv.slice(2)]);
  if (options.asksHelp) {
    console.log(HELP);
    return;
  }
  const standIn = await startStandIn();
  if (!existsSync(join(options.dataFolder, 'documents'))) {
    console.log('Composing songs and filling a library …');
    await Promise.all([composeSongs(), fillLibrary(options.dataFolder, standIn)]);
  }
  console.log(`The services' stand-in answers at ${standIn.url}`);
  await runHost(options, {
    pageFolder: fileURLToPath(built('../page')),
    jobThreadFile: built('../host/job-thread.js'),
    audioProcessFile: built('../host/audio-process.js'),
    rewriteUrl: standIn.rewriteUrl,
    lookUpHost: standIn.lookUpHost,
  });
  await standIn.close();
}

/** The others are made when they are first played. */
async function composeSongs(): Promise<void> {
  const withLyrics = songs.filter(({ lyrics }) => lyrics.length > 0);
  await Promise.all(withLyrics.flatMap((song) => [audioFile(song, 'm4a'), audioFile(song, 'webm')]));
}

try {
  await demonstrate();
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exitCode = 1;
}
