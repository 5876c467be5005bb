import { expectedDurationMs } from '../../services/audio/player-state';
import { Notifier } from '../../state/notifier';
import { notifierProvider } from '../../state/provider';
import { isPageVisibleProvider } from '../system/page-visibility';
import { audioControllerProvider } from './audio-controller';

export interface ShownProgress {
  readonly positionMs: number;
  /** 0 if unknown. */
  readonly durationMs: number;
  readonly trackKey: string | undefined;
}

/**
 * The playback progress that bars and times show. Changes only once a second, because each change costs a frame, and
 * never in a hidden window.
 */
export const shownProgressProvider = notifierProvider('shownProgress', () => new ShownProgressNotifier(), {
  autoDispose: true,
});

class ShownProgressNotifier extends Notifier<ShownProgress> {
  protected build(): ShownProgress {
    const shown = this.stateBefore;
    if (!this.ref.watch(isPageVisibleProvider) && shown) return shown;
    const player = this.ref.watch(audioControllerProvider);
    const present = {
      positionMs: player.positionMs,
      durationMs: expectedDurationMs(player),
      trackKey: player.playingTrack?.uniqueKey,
    };
    return shown && player.isPlaying && readsTheSame(shown, present) ? shown : present;
  }
}

function readsTheSame(a: ShownProgress, b: ShownProgress): boolean {
  const isSameSecond = Math.floor(a.positionMs / 1000) === Math.floor(b.positionMs / 1000);
  return isSameSecond && a.durationMs === b.durationMs && a.trackKey === b.trackKey;
}
