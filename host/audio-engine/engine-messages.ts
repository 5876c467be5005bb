import type { AudioEngine, AudioEngineEvent } from '../../src/platform/audio-engine';

export type EngineCommand = Exclude<keyof AudioEngine, symbol>;

/** The host must know which of the entries that it appended has begun. */
export type DriverEvent =
  Exclude<AudioEngineEvent, { type: 'advanced' }> | { readonly type: 'advanced'; readonly url: string };

/** From the host to the engine's process. */
export interface EngineRequest {
  readonly id: number;
  readonly command: EngineCommand;
  readonly parameters: readonly unknown[];
}

/** From the engine's process to the host. */
export type EngineReport =
  | { readonly type: 'warning'; readonly text: string }
  /** libmpv is loaded, or can't be. */
  | { readonly type: 'started'; readonly error?: string }
  | { readonly type: 'answer'; readonly id: number; readonly error?: EngineError }
  | { readonly type: 'event'; readonly event: DriverEvent };

interface EngineError {
  readonly name: string;
  readonly message: string;
}
