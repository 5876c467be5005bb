import type { TrackSourceIdentity } from '../../../data/models/track-key';

/**
 * Whether `now` is what `before` was. A Bilibili track learns its part when it is first resolved, so the
 * keys of the two may differ.
 */
export function isSameTrack(before: TrackSourceIdentity, now: TrackSourceIdentity | null): boolean {
  return (
    now !== null &&
    now.sourceType === before.sourceType &&
    now.sourceId === before.sourceId &&
    (now.cid === before.cid || before.cid === null)
  );
}
