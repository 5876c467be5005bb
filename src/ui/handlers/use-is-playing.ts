import type { Track } from '../../data/models/track';
import { currentTrackProvider } from '../../providers/audio/player-selectors';
import { useWatch } from '../../state/react';

type Part = Pick<Track, 'sourceId' | 'pageNum'>;

export function isSamePart(a: Part, b: Part): boolean {
  return a.sourceId === b.sourceId && a.pageNum === b.pageNum;
}

/** Draws a row again only when it starts or ends playing. */
export function useIsPlaying(isThis: (current: Track) => boolean): boolean {
  return useWatch(currentTrackProvider, (current) => current !== null && isThis(current));
}
