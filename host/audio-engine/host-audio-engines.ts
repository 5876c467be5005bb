import { type ChildProcess, fork } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { RpcTarget } from 'capnweb';
import type { AudioEngine, AudioEngineEvent, AudioEngines } from '../../src/platform/audio-engine';
import type { MediaSource } from '../../src/platform/media';
import type { RewriteUrl } from '../network/outgoing';
import { PageListener } from '../server/page-listener';
import type { FolderAccess } from '../storage/folder-access';
import type { EngineCommand, EngineReport, EngineRequest } from './engine-messages';

const INSTALL_COMMANDS: Partial<Record<NodeJS.Platform, string>> = {
  linux: 'sudo apt-get install libmpv2',
  darwin: 'brew install mpv',
  win32: 'winget install mpv',
};

export interface AudioEngineOptions {
  /** The built file that loads libmpv. */
  readonly processFile: URL;
  readonly access: FolderAccess;
  readonly rewriteUrl?: RewriteUrl | undefined;
  /** More options for libmpv, with which tests and measurements take the place of the sound card. */
  readonly mpvOptions?: Readonly<Record<string, string>> | undefined;
}

/** Fails with a text for the person when this machine can't play through libmpv. */
export async function checkAudioEngine(processFile: URL): Promise<void> {
  const engine = startProcess({ processFile });
  try {
    await untilStarted(engine);
  } finally {
    engine.kill();
  }
}

export class HostAudioEngines extends RpcTarget implements AudioEngines {
  readonly #options: AudioEngineOptions;
  readonly #running = new Set<HostAudioEngine>();

  constructor(options: AudioEngineOptions) {
    super();
    this.#options = options;
  }

  async start(onEvent: (event: AudioEngineEvent) => void): Promise<AudioEngine> {
    const engine = new HostAudioEngine(this.#options, new PageListener(onEvent), () => this.#running.delete(engine));
    this.#running.add(engine);
    await engine.started;
    return engine;
  }

  /** The page has gone. */
  [Symbol.dispose](): void {
    for (const engine of this.#running) engine[Symbol.dispose]();
  }
}

interface Call {
  resolve(): void;
  reject(error: Error): void;
}

class HostAudioEngine extends RpcTarget implements AudioEngine {
  readonly started: Promise<void>;
  readonly #options: AudioEngineOptions;
  readonly #listener: PageListener<AudioEngineEvent>;
  readonly #process: ChildProcess;
  readonly #calls = new Map<number, Call>();
  #count = 0;

  constructor(options: AudioEngineOptions, listener: PageListener<AudioEngineEvent>, onEnded: () => void) {
    super();
    this.#options = options;
    this.#listener = listener;
    this.#process = startProcess(options);
    this.#process.on('message', (report: EngineReport) => {
      if (report.type === 'event') listener.send(report.event);
      else if (report.type === 'answer') this.#settle(report);
    });
    this.#process.once('exit', (code, signal) => {
      const message = `Lost the connection to the audio engine, which has ended (${signal ?? code})`;
      for (const call of this.#calls.values()) call.reject(new Error(message));
      this.#calls.clear();
      listener.send({ type: 'crashed', message });
      listener[Symbol.dispose]();
      onEnded();
    });
    this.started = untilStarted(this.#process);
    this.started.catch(() => this[Symbol.dispose]());
  }

  async open(source: MediaSource): Promise<void> {
    return this.#call('open', this.#checked(source));
  }

  async append(source: MediaSource): Promise<void> {
    return this.#call('append', this.#checked(source));
  }

  removeNext(): Promise<void> {
    return this.#call('removeNext');
  }

  play(): Promise<void> {
    return this.#call('play');
  }

  pause(): Promise<void> {
    return this.#call('pause');
  }

  stop(): Promise<void> {
    return this.#call('stop');
  }

  seekTo(positionMs: number): Promise<void> {
    return this.#call('seekTo', positionMs);
  }

  setSpeed(speed: number): Promise<void> {
    return this.#call('setSpeed', speed);
  }

  setVolume(volume: number): Promise<void> {
    return this.#call('setVolume', volume);
  }

  setDevice(name: string): Promise<void> {
    return this.#call('setDevice', name);
  }

  [Symbol.dispose](): void {
    this.#listener[Symbol.dispose]();
    this.#process.kill();
  }

  /** libmpv opens much more than sound: it gets addresses of the web and files that the page may read. */
  #checked(source: MediaSource): MediaSource {
    if ('path' in source) return { path: this.#options.access.check(source.path) };
    const url = new URL(this.#options.rewriteUrl?.(source.url) ?? source.url);
    if (url.protocol !== 'http:' && url.protocol !== 'https:') {
      throw new Error(`Only http and https addresses can be played, not ${url.protocol}`);
    }
    return { ...source, url: url.href };
  }

  #call(command: EngineCommand, ...parameters: readonly unknown[]): Promise<void> {
    this.#count += 1;
    const request: EngineRequest = { id: this.#count, command, parameters };
    return new Promise((resolve, reject) => {
      this.#calls.set(request.id, { resolve, reject });
      this.#process.send(request, (error) => {
        if (error) reject(error);
      });
    });
  }

  #settle({ id, error }: Extract<EngineReport, { type: 'answer' }>): void {
    const call = this.#calls.get(id);
    this.#calls.delete(id);
    if (error) call?.reject(Object.assign(new Error(error.message), error));
    else call?.resolve();
  }
}

function startProcess({ processFile, mpvOptions = {} }: Pick<AudioEngineOptions, 'processFile' | 'mpvOptions'>) {
  return fork(fileURLToPath(processFile), [JSON.stringify(mpvOptions)], {
    // libmpv refuses to start where numbers are written with a comma.
    env: { ...process.env, LC_ALL: 'C.UTF-8' },
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
  });
}

/** The first that the process reports is whether it could load libmpv. */
function untilStarted(engine: ChildProcess): Promise<void> {
  return new Promise((resolve, reject) => {
    engine.on('message', (report: EngineReport) => {
      if (report.type !== 'started') return;
      if (report.error === undefined) resolve();
      else reject(new Error(missingEngine(report.error)));
    });
    engine.once('exit', () => reject(new Error(missingEngine('Its process ended at once.'))));
  });
}

function missingEngine(reason: string): string {
  const command = INSTALL_COMMANDS[process.platform];
  return `QOR was started with --audio=mpv, but libmpv can't be used.${command ? ` Install it: ${command}` : ''}\n${reason}`;
}
