import { fileURLToPath } from 'node:url';
import { parseOptions } from '../host/options';
import { runHost } from '../host/run-host';
import { internetAt } from '../stand-in/internet';

/** QOR as `npm start` runs it, but for the internet, in whose place the stand-in at QOR_STAND_IN answers. */
const built = (path: string) => new URL(path, import.meta.url);
await runHost(parseOptions(process.argv.slice(2)), {
  pageFolder: fileURLToPath(built('../page')),
  jobThreadFile: built('../host/job-thread.js'),
  audioProcessFile: built('../host/audio-process.js'),
  ...internetAt(process.env.QOR_STAND_IN ?? ''),
});
