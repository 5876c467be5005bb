import type { QorAudioProcessingState, QorPlayerState } from '../back-ends/audio-service';

/** What is shown for a state of the back end. */
export interface EffectivePlaybackState {
  readonly isPlaying: boolean;
  readonly isBuffering: boolean;
  readonly isLoading: boolean;
  readonly processingState: QorAudioProcessingState;
  readonly positionMs: number;
}

/** While a play request loads, the back end's stop before it must not look like the end of playback. */
export function effectivePlaybackState(
  state: QorPlayerState,
  positionMs: number,
  handoffActive: boolean,
): EffectivePlaybackState {
  const masked = handoffActive && state.processingState === 'idle';
  const processingState = masked ? 'loading' : state.processingState;
  return {
    isPlaying: !masked && state.playing,
    isBuffering: processingState === 'buffering',
    isLoading: handoffActive || processingState === 'loading',
    processingState,
    positionMs: handoffActive ? 0 : positionMs,
  };
}
