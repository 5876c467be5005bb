import type { AudioEngineDevice, AudioEngineEvent } from '../../src/platform/audio-engine';
import type { MediaSource } from '../../src/platform/media';
import type { Libmpv, MpvEvent } from './libmpv';

/** How often a position is told while it only moves on. */
const POSITION_PERIOD_MS = 200;
/** The reasons of a failure may be logged just after it. */
const LATE_LINES_MS = 50;

/** Stated lengths are rounded: a medium that has arrived up to here has arrived whole. */
const ROUNDING_MS = 1500;

const PROTOCOLS = 'udp,rtp,tcp,tls,data,file,http,https,crypto';

/** What must be known before libmpv starts. */
export const startOptions: Readonly<Record<string, string>> = {
  config: 'no',
  idle: 'yes',
  'keep-open': 'yes',
  // Else every address that fails is handed to a download program.
  ytdl: 'no',
  'load-scripts': 'no',
  vo: 'null',
  terminal: 'no',
};

/** Sound only, large buffers for networks that come and go, and no silence between two tracks. */
const audioOptions: Readonly<Record<string, string>> = {
  vid: 'no',
  sid: 'no',
  'demuxer-max-bytes': '25165824',
  'demuxer-max-back-bytes': '8388608',
  'demuxer-readahead-secs': '7200',
  cache: 'yes',
  'cache-secs': '7200',
  'cache-pause-initial': 'no',
  'demuxer-donate-buffer': 'no',
  // Setting one of these options resets the other.
  'demuxer-lavf-o': `icy=0,protocol_whitelist=[${PROTOCOLS}]`,
  'stream-lavf-o':
    'reconnect=1,reconnect_streamed=1,reconnect_on_network_error=1,reconnect_delay_max=2,reconnect_max_retries=3',
  'network-timeout': '15',
  'gapless-audio': 'yes',
};

const OBSERVED = [
  'pause',
  'idle-active',
  'eof-reached',
  'paused-for-cache',
  'time-pos',
  'duration',
  'demuxer-cache-time',
  'demuxer-cache-idle',
  'speed',
  'volume',
  'audio-device-list',
  'audio-device',
];

interface Opening {
  readonly entryId: number;
  resolve(): void;
  reject(error: Error): void;
}

interface Next {
  readonly source: MediaSource;
  /** Once it is in libmpv's playlist. */
  entryId?: number;
}

/** Turns what libmpv tells of its properties into what an engine tells. */
export class MpvDriver {
  readonly #mpv: Libmpv;
  readonly #tell: (event: AudioEngineEvent) => void;
  readonly #values = new Map<string, string | null>();
  /** Of the present entry. */
  #headers = '';
  #next: Next | null = null;
  #isStarting = false;
  #startedEntryId = 0;
  /** What is heard, while the entry after it may have started to load. */
  #loadedEntryId = 0;
  #opening: Opening | null = null;
  #lines: string[] = [];
  #positionToldAt = 0;

  constructor(mpv: Libmpv, tell: (event: AudioEngineEvent) => void) {
    this.#mpv = mpv;
    this.#tell = tell;
    for (const [name, value] of Object.entries(audioOptions)) {
      try {
        mpv.set(name, value);
      } catch (error) {
        // An engine of another version plays all the same.
        console.warn(String(error));
      }
    }
    for (const name of OBSERVED) mpv.observe(name);
    mpv.listen((event) => this.#on(event));
  }

  /** Resolves when the medium is known, paused at its start. */
  open(source: MediaSource): Promise<void> {
    this.#opening?.reject(interrupted());
    this.#next = null;
    this.#mpv.set('pause', 'yes');
    const entryId = this.#load(source, 'replace');
    this.#headers = headersOf(source);
    return new Promise((resolve, reject) => {
      this.#opening = { entryId, resolve, reject };
    });
  }

  append(source: MediaSource): void {
    this.removeNext();
    this.#next = { source };
    this.#lineUpNext();
  }

  removeNext(): void {
    if (this.#next?.entryId !== undefined) this.#mpv.command('playlist-remove', { index: '1' });
    this.#next = null;
  }

  play(): void {
    this.#mpv.set('pause', 'no');
  }

  pause(): void {
    this.#mpv.set('pause', 'yes');
  }

  stop(): void {
    this.#opening?.reject(interrupted());
    this.#opening = null;
    this.#next = null;
    this.#mpv.command('stop');
  }

  seekTo(positionMs: number): void {
    this.#mpv.command('seek', { target: String(positionMs / 1000), flags: 'absolute' });
  }

  setSpeed(speed: number): void {
    this.#mpv.set('speed', String(speed));
  }

  setVolume(volume: number): void {
    this.#mpv.set('volume', String(volume));
  }

  setDevice(name: string): void {
    this.#mpv.set('audio-device', name);
  }

  /** Answers the id of the new entry. */
  #load(source: MediaSource, flags: 'replace' | 'append'): number {
    const url = 'path' in source ? source.path : source.url;
    this.#mpv.command('loadfile', { url, flags, options: { 'http-header-fields': headersOf(source) } });
    return Number(this.#mpv.get(`playlist/${flags === 'append' ? 1 : 0}/id`));
  }

  /** libmpv takes a lost connection for the end. So the next entry waits until the present one has arrived whole. */
  #lineUpNext(): void {
    const next = this.#next;
    if (!next || next.entryId !== undefined || this.#mpv.get('eof-reached') !== 'no') return;
    const durationMs = this.#milliseconds('duration');
    const arrivedMs = this.#milliseconds('demuxer-cache-time');
    if (this.#mpv.get('demuxer-cache-idle') !== 'yes' || durationMs === null || arrivedMs === null) return;
    if (durationMs - arrivedMs > ROUNDING_MS) return;
    // An entry that is opened early is asked for with the headers of the one before it.
    this.#mpv.set('prefetch-playlist', headersOf(next.source) === this.#headers ? 'yes' : 'no');
    next.entryId = this.#load(next.source, 'append');
    // Encoders fill up the last frame with silence.
    if (arrivedMs <= durationMs) this.#mpv.set('file-local-options/end', `${durationMs / 1000}`);
  }

  #on(event: MpvEvent): void {
    const lines = this.#lines;
    switch (event.type) {
      case 'started':
        this.#lines = [];
        this.#startedEntryId = event.entryId;
        this.#setStarting(true);
        break;
      case 'loaded':
        this.#loadedEntryId = this.#startedEntryId;
        if (this.#next?.entryId === this.#loadedEntryId) this.#advance(this.#next);
        this.#setStarting(false);
        this.#tell({ type: 'duration', durationMs: this.#milliseconds('duration') });
        this.#tell({ type: 'position', positionMs: this.#milliseconds('time-pos') ?? 0 });
        this.#opening?.resolve();
        this.#opening = null;
        break;
      case 'ended':
        this.#setStarting(false);
        if (event.hasFailed) setTimeout(() => this.#fail(event.entryId, lines), LATE_LINES_MS);
        break;
      case 'log':
        // Said when a pause comes right after a play: nothing is wrong with the device.
        if (event.text.startsWith('illegal state')) break;
        if (event.prefix === 'ao' || event.prefix.startsWith('ao/')) {
          this.#tell({ type: 'outputFailed', message: event.text });
        }
        lines.push(event.text);
        break;
      case 'property':
        this.#values.set(event.name, event.value);
        this.#onProperty(event.name, event.value);
    }
  }

  #advance({ source }: Next): void {
    this.#next = null;
    this.#headers = headersOf(source);
    this.#mpv.command('playlist-remove', { index: '0' });
    this.#tell({ type: 'advanced' });
  }

  #fail(entryId: number, lines: readonly string[]): void {
    if (this.#opening?.entryId === entryId) {
      this.#opening.reject(Object.assign(new Error(lines.join('\n')), { name: 'OpenFailure', lines }));
      this.#opening = null;
    } else if (entryId === this.#loadedEntryId) {
      this.#tell({ type: 'failed', lines });
    } else {
      // What can't be opened can't follow either.
      this.#tell({ type: 'completed', isCompleted: true });
    }
  }

  #onProperty(name: string, value: string | null): void {
    switch (name) {
      case 'pause':
      case 'idle-active':
        this.#tellPlaying();
        break;
      case 'eof-reached':
        // The place of the end tells whether it came too early.
        this.#tellPosition();
        this.#tell({ type: 'completed', isCompleted: value === 'yes' });
        this.#tellPlaying();
        break;
      case 'paused-for-cache':
        this.#tellBuffering();
        break;
      case 'time-pos':
        if (performance.now() - this.#positionToldAt >= POSITION_PERIOD_MS) this.#tellPosition();
        break;
      case 'duration':
        if (this.#isHeard) this.#tell({ type: 'duration', durationMs: milliseconds(value) });
        break;
      case 'demuxer-cache-time':
        this.#tell({ type: 'buffered', positionMs: milliseconds(value) ?? 0 });
        this.#lineUpNext();
        break;
      case 'demuxer-cache-idle':
        this.#lineUpNext();
        break;
      case 'speed':
        this.#tell({ type: 'speed', speed: Number(value) });
        break;
      case 'volume':
        this.#tell({ type: 'volume', volume: Number(value) });
        break;
      case 'audio-device-list':
        this.#tell({ type: 'devices', devices: JSON.parse(value ?? '[]') as AudioEngineDevice[] });
        break;
      case 'audio-device':
        this.#tell({ type: 'device', name: value ?? 'auto' });
    }
  }

  #setStarting(isStarting: boolean): void {
    this.#isStarting = isStarting;
    this.#tellBuffering();
  }

  #tellBuffering(): void {
    this.#tell({ type: 'buffering', isBuffering: this.#isStarting || this.#is('paused-for-cache') });
  }

  #tellPlaying(): void {
    if (this.#is('idle-active')) return;
    this.#tell({ type: 'playing', isPlaying: !this.#is('pause') && !this.#is('eof-reached') });
  }

  #tellPosition(): void {
    const positionMs = this.#milliseconds('time-pos');
    if (positionMs === null || !this.#isHeard) return;
    this.#positionToldAt = performance.now();
    this.#tell({ type: 'position', positionMs });
  }

  /** Otherwise the properties are those of no entry, or of one that has yet to begin. */
  get #isHeard(): boolean {
    return !this.#isStarting && !this.#is('idle-active');
  }

  #is(name: string): boolean {
    return this.#values.get(name) === 'yes';
  }

  #milliseconds(name: string): number | null {
    return milliseconds(this.#mpv.get(name));
  }
}

/** As mpv takes them: separated by commas, which it wants escaped inside. */
function headersOf(source: MediaSource): string {
  const headers = 'path' in source ? {} : (source.headers ?? {});
  return Object.entries(headers)
    .map(([name, value]) => `${name}: ${value}`.replace(/[\\,]/g, '\\$&'))
    .join();
}

function milliseconds(seconds: string | null): number | null {
  return seconds === null ? null : Math.round(Number(seconds) * 1000);
}

function interrupted(): Error {
  return Object.assign(new Error('Another command came before the medium was open'), { name: 'OpenInterrupted' });
}
