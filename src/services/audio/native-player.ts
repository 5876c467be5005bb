import type { MediaSource } from '../../platform/media';
import type { Stream } from '../../state/stream';
import type { QorPlayerState } from './audio-service';

export type NativePlayerError =
  | { readonly type: 'failed'; readonly code: number; readonly message: string }
  /** Another command came first. */
  | { readonly type: 'interrupted'; readonly message: string };

/**
 * The page's own player: a playlist of one source, or two when the next one is to follow without a gap.
 * A load that fails rejects with a `NativePlayerError` and tells nobody else.
 */
export interface NativePlayer {
  readonly playerState: QorPlayerState;
  readonly positionMs: number;
  readonly bufferedPositionMs: number;
  /** Null when it is unknown, as that of a live stream is. */
  readonly durationMs: number | null;
  readonly length: number;

  readonly playerStates: Stream<QorPlayerState>;
  readonly positions: Stream<number>;
  readonly durations: Stream<number | null>;
  readonly bufferedPositions: Stream<number>;
  readonly speeds: Stream<number>;
  /** The second source has begun by itself and is now the first. */
  readonly advances: Stream<void>;
  readonly errors: Stream<NativePlayerError>;

  /** Makes it the only source, waits there, and answers its duration. */
  open(source: MediaSource): Promise<number | null>;
  append(source: MediaSource): Promise<void>;
  /** Leaves the first source alone. */
  removeNext(): Promise<void>;
  /** Resolves when it sounds. */
  play(): Promise<void>;
  pause(): void;
  stop(): void;
  seekTo(positionMs: number): Promise<void>;
  setSpeed(speed: number): void;
  setVolume(volume: number): void;
  dispose(): void;
}
