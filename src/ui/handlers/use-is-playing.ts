import type { Track } from '../../data/models/track';
import { currentTrackProvider } from '../../providers/audio/player-selectors';
import { useWatch } from '../../state/react';

type Part = Pick<Track, 'sourceId' | 'pageNum'>;

/** A video that plays as a whole begins with its first part. */
export function isSamePart(a: Part, b: Part): boolean {
  return a.sourceId === b.sourceId && (a.pageNum ?? 1) === (b.pageNum ?? 1);
}

/** Draws a row again only when it starts or ends playing. */
export function useIsPlaying(isThis: (current: Track) => boolean): boolean {
  return useWatch(currentTrackProvider, (current) => current !== null && isThis(current));
}
