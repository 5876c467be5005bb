import type { Clock, Timer } from '../../platform/clock';
import { EventStream, ValueStream } from '../../state/stream';
import {
  idlePlayerState,
  loadingPlayerState,
  type QorAudioDevice,
  type QorAudioService,
  type QorPlayerState,
  StreamOpenFailedException,
} from './audio-service';
import type { PlaybackEndReason } from './playback-end-reason';
import type { PreparedPlaybackMedia } from './prepared-playback-media';

const TICK_MS = 500;

export interface SimulatedMedium {
  readonly durationMs: number;
  /** The load fails with this. */
  readonly opensWith?: PlaybackEndReason;
  /** The load never ends. */
  readonly hangs?: boolean;
  /** It stops there for this reason, or waits for data for ever. */
  readonly breaks?: { readonly atMs: number; readonly reason: PlaybackEndReason | 'stall' };
}

/** A back end for tests: it plays silently, in the time of their clock, what `media` says of each address. */
export class SimulatedAudioService implements QorAudioService {
  readonly playerStateStream = new ValueStream<QorPlayerState>(idlePlayerState);
  readonly processingStateStream = new ValueStream(idlePlayerState.processingState);
  readonly positionStream = new ValueStream(0);
  readonly durationStream = new ValueStream<number | null>(null);
  readonly bufferedPositionStream = new ValueStream(0);
  readonly speedStream = new ValueStream(1);
  readonly audioDevicesStream = new ValueStream<readonly QorAudioDevice[]>([]);
  readonly audioDeviceStream = new ValueStream<QorAudioDevice | null>(null);
  readonly endReasons = new EventStream<PlaybackEndReason>();
  readonly advancedToNext = new EventStream<PreparedPlaybackMedia>();

  /** Every address that began to play, in order. */
  readonly played: string[] = [];
  /** Those among them that followed the one before without a gap. */
  readonly followed: string[] = [];
  readonly #clock: Clock;
  readonly #media: (location: string) => SimulatedMedium;
  #medium: SimulatedMedium | null = null;
  #next: PreparedPlaybackMedia | null = null;
  #ticks: Timer | null = null;
  #loads = 0;

  constructor(clock: Clock, media: (location: string) => SimulatedMedium) {
    this.#clock = clock;
    this.#media = media;
  }

  get isPlaying(): boolean {
    return this.playerStateStream.value.playing;
  }

  get processingState() {
    return this.processingStateStream.value;
  }

  get positionMs(): number {
    return this.positionStream.value;
  }

  get durationMs(): number | null {
    return this.durationStream.value;
  }

  get bufferedPositionMs(): number {
    return this.bufferedPositionStream.value;
  }

  get speed(): number {
    return this.speedStream.value;
  }

  get hasNextMedia(): boolean {
    return this.#next !== null;
  }

  async initialize(): Promise<void> {}

  playUrl(url: string): Promise<number | null> {
    return this.#load(url, true);
  }

  playFile(path: string): Promise<number | null> {
    return this.#load(path, true);
  }

  setUrl(url: string): Promise<number | null> {
    return this.#load(url, false);
  }

  setFile(path: string): Promise<number | null> {
    return this.#load(path, false);
  }

  async setNextMedia(media: PreparedPlaybackMedia | null): Promise<void> {
    this.#next = media;
  }

  async play(): Promise<void> {
    if (this.#medium) this.#run();
  }

  async pause(): Promise<void> {
    this.#halt();
    if (this.#medium) this.#emit({ playing: false, processingState: this.processingState });
  }

  async togglePlayPause(): Promise<void> {
    await (this.isPlaying ? this.pause() : this.play());
  }

  async stop(): Promise<void> {
    this.#loads += 1;
    this.#halt();
    this.#medium = null;
    this.#next = null;
    this.durationStream.emit(null);
    this.positionStream.emit(0);
    this.#emit(idlePlayerState);
  }

  async seekTo(positionMs: number): Promise<void> {
    this.positionStream.emit(positionMs);
  }

  async seekToLive(): Promise<boolean> {
    return false;
  }

  async setSpeed(speed: number): Promise<void> {
    this.speedStream.emit(speed);
  }

  async setVolume(): Promise<void> {}

  async setAudioDevice(device: QorAudioDevice): Promise<void> {
    this.audioDeviceStream.emit(device);
  }

  async dispose(): Promise<void> {
    this.#halt();
  }

  async #load(location: string, play: boolean): Promise<number | null> {
    await this.stop();
    const load = this.#loads;
    this.#emit(loadingPlayerState);
    const medium = this.#media(location);
    if (medium.hangs) await new Promise(() => {});
    await this.#clock.delay(50);
    if (load !== this.#loads) throw new Error('Another load took over');
    if (medium.opensWith) {
      this.#emit(idlePlayerState);
      throw new StreamOpenFailedException(medium.opensWith);
    }
    this.#begin(location, medium);
    if (play) this.#run();
    else this.#emit({ playing: false, processingState: 'ready' });
    return medium.durationMs;
  }

  #begin(location: string, medium: SimulatedMedium): void {
    this.played.push(location);
    this.#medium = medium;
    this.durationStream.emit(medium.durationMs);
    this.positionStream.emit(0);
  }

  #run(): void {
    this.#halt();
    this.#emit({ playing: true, processingState: 'ready' });
    this.#ticks = this.#clock.every(TICK_MS, () => this.#tick());
  }

  #halt(): void {
    this.#ticks?.cancel();
    this.#ticks = null;
  }

  #tick(): void {
    const medium = this.#medium;
    if (!medium) return;
    const before = this.positionMs;
    const positionMs = Math.min(before + TICK_MS, medium.durationMs);
    const { breaks } = medium;
    if (breaks && before <= breaks.atMs && positionMs > breaks.atMs) {
      this.#halt();
      if (breaks.reason === 'stall') this.#emit({ playing: true, processingState: 'buffering' });
      else this.endReasons.emit(breaks.reason);
      return;
    }
    this.positionStream.emit(positionMs);
    if (positionMs === medium.durationMs) this.#end();
  }

  #end(): void {
    const next = this.#next;
    this.#next = null;
    const location = next?.type === 'local' ? next.path : next?.url;
    const medium = location === undefined ? null : this.#media(location);
    // What can't be opened can't follow either: the end is then an end like any other.
    if (next && location !== undefined && medium && !medium.opensWith && !medium.hangs) {
      this.followed.push(location);
      this.#begin(location, medium);
      this.advancedToNext.emit(next);
    } else {
      this.#halt();
      this.#emit({ playing: true, processingState: 'completed' });
      this.endReasons.emit({ type: 'EndedNaturally' });
    }
  }

  #emit(state: QorPlayerState): void {
    this.processingStateStream.emit(state.processingState);
    this.playerStateStream.emit(state);
  }
}
