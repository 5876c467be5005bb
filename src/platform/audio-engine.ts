import type { MediaFailure, MediaSource } from './media';
import type { Subscription } from './subscription';

export interface AudioEngineDevice {
  readonly name: string;
  readonly description: string;
}

export type AudioEngineEvent =
  /** False also after the end of the last entry. */
  | { readonly type: 'playing'; readonly isPlaying: boolean }
  | { readonly type: 'buffering'; readonly isBuffering: boolean }
  /** An entry has come to its end, and none could follow; or it is no longer there. */
  | { readonly type: 'completed'; readonly isCompleted: boolean }
  /** What was appended has begun, and is now the only entry. */
  | { readonly type: 'advanced' }
  | { readonly type: 'position'; readonly positionMs: number }
  | { readonly type: 'duration'; readonly durationMs: number | null }
  | { readonly type: 'buffered'; readonly positionMs: number }
  | { readonly type: 'speed'; readonly speed: number }
  /** 0 to 100. */
  | { readonly type: 'volume'; readonly volume: number }
  | { readonly type: 'devices'; readonly devices: readonly AudioEngineDevice[] }
  | { readonly type: 'device'; readonly name: string }
  /** An entry could not be opened or broke off. The message may have several lines. */
  | ({ readonly type: 'failed' } & MediaFailure)
  | { readonly type: 'outputFailed'; readonly message: string }
  /** The engine's process ended by itself. `AudioEngines` can start another. */
  | { readonly type: 'crashed'; readonly message: string };

/** Plays one entry, and another after it. Disposing it ends its process. */
export interface AudioEngine extends Subscription {
  /** Makes this the only entry, and waits there for `play`. */
  open(source: MediaSource): Promise<{ readonly isLive: boolean }>;
  /** Replaces what was appended before. */
  append(source: MediaSource): Promise<void>;
  removeNext(): Promise<void>;
  play(): Promise<void>;
  pause(): Promise<void>;
  stop(): Promise<void>;
  seekTo(positionMs: number): Promise<void>;
  setSpeed(speed: number): Promise<void>;
  setVolume(volume: number): Promise<void>;
  setDevice(name: string): Promise<void>;
}

/** Players outside of the page. */
export interface AudioEngines {
  /** Fails with a text for the person when the machine lacks what the engine needs. */
  start(onEvent: (event: AudioEngineEvent) => void): Promise<AudioEngine>;
}
