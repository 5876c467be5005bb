import type { Track } from '../../data/models/track';
import { currentTrackProvider } from '../../providers/audio/player-selectors';
import { useWatch } from '../../state/react';

/** Draws a row again only when it starts or ends playing. */
export function useIsPlaying(isThis: (current: Track) => boolean): boolean {
  return useWatch(currentTrackProvider, (current) => current !== null && isThis(current));
}
