import { resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { defaultDataFolder } from './storage/folders';

export const HELP = `QOR, a music player for Bilibili, YouTube and NetEase Cloud Music

  npm start -- [options]

  --data DIR    keep everything in DIR
                (else: ${defaultDataFolder()})
  --audio=mpv   play through libmpv instead of the browser
  --no-window   open no window, only print the address
  --help        show this text

  npm start -- multi_window

  opens the lyrics window of the QOR that runs
`;

export interface StartOptions {
  readonly dataFolder: string;
  readonly opensWindow: boolean;
  /** Sound comes from libmpv instead of the page. */
  readonly usesMpv: boolean;
  /** Starts nothing, but asks the QOR that runs for its lyrics window. */
  readonly asksLyricsWindow: boolean;
  readonly asksHelp: boolean;
}

/** Fails with a text for the person when an option is unknown. */
export function parseOptions(parameters: readonly string[]): StartOptions {
  const { values, positionals } = parseArgs({
    args: [...parameters],
    allowPositionals: true,
    options: {
      data: { type: 'string' },
      audio: { type: 'string', default: 'page' },
      'no-window': { type: 'boolean', default: false },
      help: { type: 'boolean', short: 'h', default: false },
    },
  });
  if (values.audio !== 'page' && values.audio !== 'mpv') throw new Error('--audio can be "page" or "mpv"');
  const unknown = positionals.find((word) => word !== 'multi_window');
  if (unknown !== undefined) throw new Error(`Unexpected argument '${unknown}'`);
  return {
    dataFolder: resolve(values.data ?? defaultDataFolder()),
    usesMpv: values.audio === 'mpv',
    opensWindow: !values['no-window'],
    asksLyricsWindow: positionals.length > 0,
    asksHelp: values.help,
  };
}
