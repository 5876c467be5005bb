import type { MediaFailure, MediaSource } from '../../../platform/media';
import { EventStream, ValueStream } from '../../../state/stream';
import { idlePlayerState, type QorPlayerState } from './audio-service';

export type EngineError =
  /** The words are the engine's own. Several lines tell of the same failure. The status is that of the media server. */
  | ({ readonly type: 'failed'; readonly code: number } & MediaFailure)
  /** Another command came first. */
  | { readonly type: 'interrupted'; readonly message: string };

/**
 * What a back end plays with: a playlist of one source, or two when the next one is to follow without a gap.
 * A load that fails rejects with an `EngineError` and tells nobody else. Commands take effect in their order.
 */
export abstract class PlaybackEngine {
  readonly states = new ValueStream<QorPlayerState>(idlePlayerState);
  readonly positions = new ValueStream(0);
  readonly durations = new ValueStream<number | null>(null);
  readonly bufferedPositions = new ValueStream(0);
  readonly speeds = new ValueStream(1);
  /** The second source has begun by itself and is now the only one. */
  readonly advances = new EventStream<void>();
  readonly errors = new EventStream<EngineError>();

  get state(): QorPlayerState {
    return this.states.value;
  }

  get positionMs(): number {
    return this.positions.value;
  }

  get bufferedPositionMs(): number {
    return this.bufferedPositions.value;
  }

  /** Null when it is unknown, as that of a live stream is. */
  get durationMs(): number | null {
    return this.durations.value;
  }

  abstract get length(): number;

  /** Makes it the only source, waits there, and answers its duration. */
  abstract open(source: MediaSource): Promise<number | null>;
  /** Replaces what was appended before. */
  abstract append(source: MediaSource): Promise<void>;
  /** Leaves the first source alone. */
  abstract removeNext(): Promise<void>;
  /** Resolves when it sounds. */
  abstract play(): Promise<void>;
  abstract pause(): Promise<void>;
  abstract stop(): Promise<void>;
  abstract seekTo(positionMs: number): Promise<void>;
  abstract setSpeed(speed: number): Promise<void>;
  /** From 0 to 1. */
  abstract setVolume(volume: number): Promise<void>;

  dispose(): void {
    this.states.close();
    this.positions.close();
    this.durations.close();
    this.bufferedPositions.close();
    this.speeds.close();
    this.advances.close();
    this.errors.close();
  }
}
