import type { AudioEngine, AudioEngineEvent } from '../../src/platform/audio-engine';

export type EngineCommand = Exclude<keyof AudioEngine, symbol>;

/** From the host to the engine's process. */
export interface EngineRequest {
  readonly id: number;
  readonly command: EngineCommand;
  readonly parameters: readonly unknown[];
}

/** From the engine's process to the host. */
export type EngineReport =
  /** libmpv is loaded, or can't be. */
  | { readonly type: 'started'; readonly error?: string }
  | { readonly type: 'answer'; readonly id: number; readonly error?: EngineError }
  | { readonly type: 'event'; readonly event: AudioEngineEvent };

export interface EngineError {
  readonly name: string;
  readonly message: string;
  /** Of a medium that could not be opened: all that was said about it. */
  readonly lines?: readonly string[];
}
