import { unsavedId } from './stored-record';
import type { Track } from './track';
import { TrackKey } from './track-key';

type TrackPart = Pick<Track, 'sourceType' | 'sourceId' | 'cid' | 'pageNum'>;

/**
 * Which track is which. A Bilibili video is found without the id of a part and learns that of its first one when it
 * plays, so where an id is missing, the numbers of the parts decide.
 */
export function isSameTrack(a: TrackPart, b: TrackPart): boolean {
  if (a.sourceId !== b.sourceId || a.sourceType !== b.sourceType) return false;
  return a.cid !== null && b.cid !== null ? a.cid === b.cid : partNumber(a) === partNumber(b);
}

/** For rows and selections: unlike `uniqueKey`, it stays the same when the track learns the id of its part. */
export function partKey(track: TrackPart): string {
  return `${TrackKey.formatGroup(track.sourceType, track.sourceId)}:${partNumber(track)}`;
}

/** A video as a whole plays its first part. */
function partNumber({ pageNum }: TrackPart): number {
  return pageNum ?? 1;
}

/** Finds the same track among many. */
export class TrackIndex {
  readonly #videos = new Map<string, Track[]>();

  constructor(tracks: readonly Track[] = []) {
    for (const track of tracks) this.add(track);
  }

  add(track: Track): void {
    const parts = this.#videos.get(track.groupKey);
    if (parts) parts.push(track);
    else this.#videos.set(track.groupKey, [track]);
  }

  /** Of several that would do, the track's own record, else one that knows as much of its part. */
  find(wanted: Track): Track | undefined {
    const parts = this.#videos.get(wanted.groupKey) ?? [];
    const same = parts.filter((part) => isSameTrack(part, wanted));
    const own = parts.find(({ id }) => id !== unsavedId && id === wanted.id);
    return own ?? same.find(({ cid }) => cid === wanted.cid) ?? same[0];
  }
}
