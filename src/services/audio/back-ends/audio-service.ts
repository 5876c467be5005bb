import type { Stream } from '../../../state/stream';
import type { PreparedPlaybackMedia } from '../streams/prepared-playback-media';
import type { PlaybackEndReason } from './playback-end-reason';

export type QorAudioProcessingState = 'idle' | 'loading' | 'buffering' | 'ready' | 'completed';

export interface QorPlayerState {
  readonly playing: boolean;
  readonly processingState: QorAudioProcessingState;
}

/** The state before the first load and after a stop. */
export const idlePlayerState: QorPlayerState = { playing: false, processingState: 'idle' };
/** The state in which every load starts. */
export const loadingPlayerState: QorPlayerState = { playing: false, processingState: 'loading' };

/** An output device. Its name is its identity. */
export interface QorAudioDevice {
  readonly name: string;
  readonly description: string;
}

/** Whichever device the system plays on. */
export const AUTOMATIC_DEVICE: QorAudioDevice = { name: 'auto', description: '' };

export type RequestHeaders = Readonly<Record<string, string>>;

/**
 * Where all sound goes: one back end for the whole application, shared by music and live radio.
 * Only `initialize` and `dispose` may be called before `initialize` has completed.
 *
 * A load that fails rejects, and its failure is told to nobody else. What goes wrong while a medium plays
 * is never thrown: it arrives as one of the `endReasons`.
 */
export interface QorAudioService {
  initialize(): Promise<void>;

  /** Replaces what plays and starts. Resolves with the duration, or null when it is unknown. */
  playUrl(url: string, headers: RequestHeaders): Promise<number | null>;
  playFile(path: string): Promise<number | null>;
  /** Replaces what plays without starting. Resolves with the duration, or null when it is unknown. */
  setUrl(url: string, headers: RequestHeaders): Promise<number | null>;
  setFile(path: string): Promise<number | null>;
  /** The medium that follows the current one without a gap; null for none. Every load and `stop` forget it. */
  setNextMedia(media: PreparedPlaybackMedia | null): Promise<void>;

  play(): Promise<void>;
  pause(): Promise<void>;
  togglePlayPause(): Promise<void>;
  stop(): Promise<void>;
  seekTo(positionMs: number): Promise<void>;
  /** Moves a live stream to about a second before its edge. True when that moved it by more than a second. */
  seekToLive(): Promise<boolean>;

  /** Kept within 0.5 and 2. */
  setSpeed(speed: number): Promise<void>;
  /** Kept within 0 and 1. */
  setVolume(volume: number): Promise<void>;
  setAudioDevice(device: QorAudioDevice): Promise<void>;

  readonly isPlaying: boolean;
  readonly processingState: QorAudioProcessingState;
  readonly positionMs: number;
  readonly durationMs: number | null;
  readonly bufferedPositionMs: number;
  readonly speed: number;

  /** These eight replay their latest value to a new listener and repeat equal values. */
  readonly playerStateStream: Stream<QorPlayerState>;
  readonly processingStateStream: Stream<QorAudioProcessingState>;
  readonly positionStream: Stream<number>;
  readonly durationStream: Stream<number | null>;
  readonly bufferedPositionStream: Stream<number>;
  readonly speedStream: Stream<number>;
  readonly audioDevicesStream: Stream<readonly QorAudioDevice[]>;
  readonly audioDeviceStream: Stream<QorAudioDevice | null>;

  /** One reason whenever the current medium stops for good. */
  readonly endReasons: Stream<PlaybackEndReason>;
  /** The very object that `setNextMedia` was given, when it has begun by itself. */
  readonly advancedToNext: Stream<PreparedPlaybackMedia>;

  dispose(): Promise<void>;
}

/** What every failed load rejects with. The reason tells whether the network, the medium or the device is to blame. */
export class StreamOpenFailedException extends Error {
  override readonly name = 'StreamOpenFailedException';

  constructor(readonly reason: PlaybackEndReason) {
    super('raw' in reason ? reason.raw : reason.type);
  }
}
