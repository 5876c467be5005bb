import { platformProvider } from '../../platform-provider';
import { RunningPosition } from '../../services/lyrics/running-position';
import { Notifier } from '../../state/notifier';
import { notifierProvider } from '../../state/provider';
import { audioControllerProvider } from '../audio/audio-controller';

/** The estimated playback position. Replaced on each position update of the player. */
export const runningPositionProvider = notifierProvider('runningPosition', () => new RunningPositionNotifier(), {
  autoDispose: true,
});

class RunningPositionNotifier extends Notifier<RunningPosition> {
  protected build(): RunningPosition {
    const report = this.ref.watch(audioControllerProvider, (state) => ({
      positionMs: state.positionMs,
      speed: state.isPlaying && !state.isBuffering && !state.isLoading ? state.speed : 0,
    }));
    return new RunningPosition(this.ref.watch(platformProvider).clock, report, this.stateBefore);
  }
}
