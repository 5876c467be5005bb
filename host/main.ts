import { fileURLToPath } from 'node:url';
import { HELP, parseOptions } from './options';
import { runHost } from './run-host';

const built = (path: string) => new URL(path, import.meta.url);

try {
  const options = parseOptions(process.argv.slice(2));
  if (options.asksHelp) {
    console.log(HELP);
  } else {
    await runHost(options, {
      pageFolder: fileURLToPath(built('../page')),
      jobThreadFile: built('./job-thread.js'),
      audioProcessFile: built('./audio-process.js'),
    });
  }
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exitCode = 1;
}
