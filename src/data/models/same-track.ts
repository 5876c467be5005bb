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

/** For rows: unlike `uniqueKey`, it stays the same when the track learns the id of its part. */
export function partKey(track: TrackPart): string {
  return `${TrackKey.formatGroup(track.sourceType, track.sourceId)}:${partNumber(track)}`;
}

/** Parts from some backups know their video but not their number, and may be any of it. */
export function isFirstPart({ pageNum, parentTitle }: Track): boolean {
  return pageNum === 1 || (pageNum === null && parentTitle === null);
}

/** A video as a whole plays its first part. */
function partNumber({ pageNum }: TrackPart): number {
  return pageNum ?? 1;
}

/** Finds the same track among many. */
export class TrackIndex {
  readonly #tracks: Track[] = [];
  readonly #videos = new Map<string, Track[]>();
  /** For tracks that lack the id of their part, the one that they were claimed for. */
  readonly #claims = new Map<Track, number>();

  constructor(tracks: readonly Track[] = []) {
    for (const track of tracks) this.add(track);
  }

  /** Each track once, at its first place. */
  static ofUnique(tracks: readonly Track[]): TrackIndex {
    const index = new TrackIndex();
    for (const track of tracks) if (!index.find(track)) index.add(track);
    return index;
  }

  /** In the order in which they were added. */
  get tracks(): readonly Track[] {
    return this.#tracks;
  }

  add(track: Track): void {
    this.#tracks.push(track);
    const parts = this.#videos.get(track.groupKey);
    if (parts) parts.push(track);
    else this.#videos.set(track.groupKey, [track]);
  }

  /** The tracks of a video, in the order in which they were added. */
  partsOf(sourceType: string, sourceId: string): readonly Track[] {
    return this.#videos.get(TrackKey.formatGroup(sourceType, sourceId)) ?? [];
  }

  /** Of several that would do, the track's own record, else one that knows as much of its part. */
  find(wanted: Track): Track | undefined {
    const parts = this.partsOf(wanted.sourceType, wanted.sourceId);
    const same = parts.filter((part) => {
      const claim = this.#claims.get(part);
      return claim === undefined || wanted.cid === null ? isSameTrack(part, wanted) : claim === wanted.cid;
    });
    const own = parts.find(({ id }) => id !== unsavedId && id === wanted.id);
    return own ?? same.find(({ cid }) => cid === wanted.cid) ?? same[0];
  }

  /** For each track of a list the same one here, if there is one. None of these stands for two parts. */
  match(wanted: readonly Track[]): Map<Track, Track> {
    // A video as a whole is its first part, which those that don't know their number may not be.
    const numberedFirst = wanted.toSorted((a, b) => Number(a.pageNum === null) - Number(b.pageNum === null));
    const matches = new Map<Track, Track>();
    for (const track of numberedFirst) {
      const found = this.claim(track);
      if (found) matches.set(track, found);
    }
    return matches;
  }

  /** As `find`, but what stands for one part is not found for another one any more. */
  claim(wanted: Track): Track | undefined {
    const found = this.find(wanted);
    if (found?.cid === null && wanted.cid !== null) this.#claims.set(found, wanted.cid);
    return found;
  }
}
