import { benchAudioGap } from './audio-gap';
import { benchBackup } from './backup';
import { benchDetailPanel } from './detail-panel';
import { benchDeveloperTools } from './developer-tools';
import { benchDownloadFrames } from './download-frames';
import { benchDownloadStorm, benchDownloads } from './downloads';
import { benchEndurance } from './endurance';
import { benchGround } from './ground';
import { benchHistory } from './history';
import { benchImport } from './import';
import { benchLibrary } from './library';
import { benchLongQueue } from './long-queue';
import { benchLyrics } from './lyrics';
import { benchPages } from './pages';
import { benchPlaylists } from './playlists';
import { benchQueue } from './queue';
import { benchRadio } from './radio';
import { benchSound } from './sound';
import { benchStart } from './start';
import type { Print } from './timing';

/** What is measured, by the name with which `npm run bench -- NAME` asks for it alone. */
const benches: Readonly<Record<string, (print: Print) => Promise<void>>> = {
  gap: benchAudioGap,
  backup: benchBackup,
  'detail-panel': benchDetailPanel,
  downloads: benchDownloads,
  'download-frames': benchDownloadFrames,
  'download-storm': benchDownloadStorm,
  'developer-tools': benchDeveloperTools,
  endurance: benchEndurance,
  ground: benchGround,
  history: benchHistory,
  import: benchImport,
  library: benchLibrary,
  'long-queue': benchLongQueue,
  lyrics: benchLyrics,
  pages: benchPages,
  playlists: benchPlaylists,
  queue: benchQueue,
  radio: benchRadio,
  sound: benchSound,
  start: benchStart,
};

const wanted = process.argv.slice(2);
for (const [name, bench] of Object.entries(benches)) {
  if (wanted.length > 0 && !wanted.includes(name)) continue;
  console.log(`\n${name}`);
  await bench((line) => console.log(`  ${line}`));
}
process.exit();
