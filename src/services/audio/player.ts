import type { MediaSource } from '../../platform/media';
import type { Stream } from '../../state/stream';
import type { QorPlayerState } from './audio-service';

export type PlayerError =
  /** The words are the player's own. Several lines tell of the same failure. */
  | { readonly type: 'failed'; readonly code: number; readonly message: string }
  /** Another command came first. */
  | { readonly type: 'interrupted'; readonly message: string };

/**
 * What a back end plays with: a playlist of one source, or two when the next one is to follow without a gap.
 * A load that fails rejects with a `PlayerError` and tells nobody else. Commands take effect in their order.
 */
export interface Player {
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
  /** The second source has begun by itself and is now the only one. */
  readonly advances: Stream<void>;
  readonly errors: Stream<PlayerError>;

  /** Makes it the only source, waits there, and answers its duration. */
  open(source: MediaSource): Promise<number | null>;
  /** Replaces what was appended before. */
  append(source: MediaSource): Promise<void>;
  /** Leaves the first source alone. */
  removeNext(): Promise<void>;
  /** Resolves when it sounds. */
  play(): Promise<void>;
  pause(): Promise<void>;
  stop(): Promise<void>;
  seekTo(positionMs: number): Promise<void>;
  setSpeed(speed: number): Promise<void>;
  /** From 0 to 1. */
  setVolume(volume: number): Promise<void>;
  dispose(): void;
}
