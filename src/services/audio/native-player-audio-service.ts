import { Logger } from '../../core/logging/logger';
import type { Clock } from '../../platform/clock';
import type { MediaSource } from '../../platform/media';
import { EventStream, type Unsubscribe, ValueStream } from '../../state/stream';
import {
  idlePlayerState,
  loadingPlayerState,
  type QorAudioDevice,
  type QorAudioService,
  type QorPlayerState,
  type RequestHeaders,
  StreamOpenFailedException,
} from './audio-service';
import { type AudioSession, yieldToOthers } from './audio-session';
import { completionReason } from './completion-reason';
import type { NativePlayer, NativePlayerError } from './native-player';
import type { PlaybackEndReason } from './playback-end-reason';
import type { PreparedPlaybackMedia } from './prepared-playback-media';

const log = new Logger('NativePlayerAudioService');

const SETTLES_WITHIN_MS = 300;

/** The back end on the page's own player. */
export class NativePlayerAudioService implements QorAudioService {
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

  readonly #player: NativePlayer;
  readonly #session: AudioSession;
  readonly #clock: Clock;
  #subscriptions: Unsubscribe[] = [];
  #armed: PreparedPlaybackMedia | null = null;
  #isCompletionTold = false;
  #volume = 1;

  constructor(player: NativePlayer, session: AudioSession, clock: Clock) {
    this.#player = player;
    this.#session = session;
    this.#clock = clock;
  }

  get isPlaying(): boolean {
    return this.#player.playerState.playing;
  }

  get processingState() {
    return this.processingStateStream.value;
  }

  get positionMs(): number {
    return this.#player.positionMs;
  }

  get durationMs(): number | null {
    return this.#player.durationMs;
  }

  get bufferedPositionMs(): number {
    return this.#player.bufferedPositionMs;
  }

  get speed(): number {
    return this.speedStream.value;
  }

  get volume(): number {
    return this.#volume;
  }

  async initialize(): Promise<void> {
    const player = this.#player;
    this.#subscriptions = [
      ...yieldToOthers(this.#session, this),
      player.playerStates.listen((state) => this.#onPlayerState(state)),
      player.advances.listen(() => this.#onAdvance()),
      player.positions.listen((positionMs) => this.positionStream.emit(positionMs)),
      player.durations.listen((durationMs) => this.durationStream.emit(durationMs)),
      player.bufferedPositions.listen((positionMs) => this.bufferedPositionStream.emit(positionMs)),
      player.speeds.listen((speed) => this.speedStream.emit(speed)),
      player.errors.listen((error) => this.#onError(error)),
    ];
    log.info('Playing through the page');
  }

  playUrl(url: string, headers: RequestHeaders): Promise<number | null> {
    log.debug(`Playing URL: ${shortened(url)} with headers: ${Object.keys(headers).join(', ')}`);
    return this.#playSource({ url, headers }, 'Failed to play URL');
  }

  playFile(path: string): Promise<number | null> {
    log.debug(`Playing file: ${path}`);
    return this.#playSource({ path }, 'Failed to play file');
  }

  setUrl(url: string, headers: RequestHeaders): Promise<number | null> {
    log.debug(`Setting URL: ${shortened(url)}`);
    return this.#load({ url, headers }, 'Failed to set URL');
  }

  setFile(path: string): Promise<number | null> {
    log.debug(`Setting file: ${path}`);
    return this.#load({ path }, 'Failed to set file');
  }

  async setNextMedia(media: PreparedPlaybackMedia | null): Promise<void> {
    this.#armed = null;
    if (this.#player.length === 0) return;
    if (this.#player.length > 1) await this.#player.removeNext();
    if (!media) {
      log.debug('Next medium cleared');
      return;
    }
    await this.#player.append(sourceOf(media));
    this.#armed = media;
    log.debug(`Next medium armed: ${labelOf(media)}`);
  }

  play(): Promise<void> {
    return this.#player.play();
  }

  async pause(): Promise<void> {
    this.#player.pause();
  }

  togglePlayPause(): Promise<void> {
    return this.isPlaying ? this.pause() : this.play();
  }

  async stop(): Promise<void> {
    this.#armed = null;
    this.#isCompletionTold = false;
    this.#player.stop();
    await this.#session.setActive(false);
    this.durationStream.emit(null);
    this.positionStream.emit(0);
    this.#emitState(idlePlayerState);
  }

  async seekTo(positionMs: number): Promise<void> {
    this.#isCompletionTold = false;
    await this.#player.seekTo(positionMs);
  }

  async seekToLive(): Promise<boolean> {
    const { durationMs, bufferedPositionMs } = this.#player;
    if (durationMs !== null && durationMs >= 5000 && (await this.#movesTo(durationMs - 1000))) return true;
    return bufferedPositionMs >= 5000 && this.#movesTo(bufferedPositionMs - 1000);
  }

  async setSpeed(speed: number): Promise<void> {
    this.#player.setSpeed(Math.min(Math.max(speed, 0.5), 2));
  }

  async setVolume(volume: number): Promise<void> {
    this.#volume = Math.min(Math.max(volume, 0), 1);
    this.#player.setVolume(this.#volume);
  }

  /** The page plays through the system's own choice. */
  async setAudioDevice(): Promise<void> {}

  async dispose(): Promise<void> {
    for (const unsubscribe of this.#subscriptions) unsubscribe();
    this.#subscriptions = [];
    const { endReasons, advancedToNext, playerStateStream, processingStateStream, positionStream } = this;
    const { durationStream, bufferedPositionStream, speedStream, audioDevicesStream, audioDeviceStream } = this;
    for (const stream of [endReasons, advancedToNext, playerStateStream, processingStateStream, positionStream]) {
      stream.close();
    }
    for (const stream of [durationStream, bufferedPositionStream, speedStream, audioDevicesStream, audioDeviceStream]) {
      stream.close();
    }
    this.#player.dispose();
  }

  async #playSource(source: MediaSource, complaint: string): Promise<number | null> {
    this.#isCompletionTold = false;
    this.#player.stop();
    const durationMs = await this.#load(source, complaint);
    // Sound follows by itself; a browser that refuses to begin without a click leaves the track paused.
    this.#player.play().catch((error: unknown) => log.warning(`Playback did not begin: ${error}`));
    return durationMs;
  }

  async #load(source: MediaSource, complaint: string): Promise<number | null> {
    this.#armed = null;
    this.#emitState(loadingPlayerState);
    try {
      await this.#session.setActive(true);
      return await this.#player.open(source);
    } catch (error) {
      const reason = reasonOf(error);
      log.error(complaint, 'raw' in reason ? reason.raw : reason.type);
      throw new StreamOpenFailedException(reason);
    }
  }

  #onPlayerState(state: QorPlayerState): void {
    this.#emitState(state);
    if (state.processingState !== 'completed') {
      this.#isCompletionTold = false;
    } else if (!this.#isCompletionTold) {
      this.#isCompletionTold = true;
      const reason = completionReason(this.#player.positionMs, this.#player.durationMs);
      log.debug(`Track completed: ${reason.type}`);
      this.endReasons.emit(reason);
    }
  }

  #emitState(state: QorPlayerState): void {
    this.processingStateStream.emit(state.processingState);
    this.playerStateStream.emit(state);
  }

  #onAdvance(): void {
    const media = this.#armed;
    if (!media) return;
    this.#armed = null;
    this.#isCompletionTold = false;
    log.debug(`Backend advanced to next medium: ${labelOf(media)}`);
    this.advancedToNext.emit(media);
  }

  #onError(error: NativePlayerError): void {
    if (error.type === 'interrupted') {
      log.debug(`Playback interrupted: ${error.message}`);
      return;
    }
    log.error(textOf(error));
    this.endReasons.emit(reasonOf(error));
  }

  async #movesTo(positionMs: number): Promise<boolean> {
    const before = this.#player.positionMs;
    log.info(`seekToLive: seeking to ${positionMs} ms`);
    await this.#player.seekTo(positionMs);
    await this.#clock.delay(SETTLES_WITHIN_MS);
    return Math.abs(this.#player.positionMs - before) > 1000;
  }
}

function sourceOf(media: PreparedPlaybackMedia): MediaSource {
  return media.type === 'local' ? { path: media.path } : { url: media.url, headers: media.headers };
}

/** Signed addresses let anybody fetch the medium: only their beginning is logged. */
function labelOf(media: PreparedPlaybackMedia): string {
  return media.type === 'local' ? media.path : shortened(media.url);
}

function shortened(url: string): string {
  return `${url.slice(0, 80)}...`;
}

function textOf({ code, message }: Extract<NativePlayerError, { type: 'failed' }>): string {
  return `Player error: code=${code}, message=${message}`;
}

/** The first text that the message contains decides. */
function reasonOf(error: unknown): PlaybackEndReason {
  if (!isPlayerError(error)) return { type: 'UnclassifiedFailure', raw: `Playback error: ${error}` };
  if (error.type === 'interrupted') return { type: 'UnclassifiedFailure', raw: error.message };
  const message = error.message.toLowerCase();
  const raw = textOf(error);
  if (/audio track|audio sink|audiotrack/.test(message)) return { type: 'OutputDeviceFailed', raw };
  if (/source error|unable to connect|socket|timeout|unexpected end of stream/.test(message)) {
    return { type: 'TransportFailed', kind: message.includes('timeout') ? 'timeout' : 'reset', raw };
  }
  if (/response code: 4[01]|unrecognized input format|none of the available extractors/.test(message)) {
    return { type: 'MediaUnopenable', raw };
  }
  if (/decoder|decoding/.test(message)) return { type: 'DecoderFailed', raw };
  return { type: 'UnclassifiedFailure', raw };
}

function isPlayerError(error: unknown): error is NativePlayerError {
  return typeof error === 'object' && error !== null && 'type' in error;
}
