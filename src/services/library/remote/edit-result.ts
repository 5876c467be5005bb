import { partKey } from '../../../data/models/same-track';
import { unsavedId } from '../../../data/models/stored-record';
import type { Track } from '../../../data/models/track';

export interface RemotePlaylistEditFailure {
  readonly track: Track;
  readonly error: unknown;
}

/** What one request does to the playlists of an account. */
export interface RemoteChange {
  readonly tracks: readonly Track[];
  readonly addedTo?: readonly string[];
  readonly removedFrom?: readonly string[];
}

/** How an edit went, track by track. It holds the tracks themselves, for those that are not stored share one id. */
export class RemotePlaylistEditResult {
  readonly confirmedAdded = new Set<Track>();
  readonly confirmedRemoved = new Set<Track>();
  /** Left out of the edit, or found not to be where they were to be removed. */
  readonly skipped = new Set<Track>();
  /** A track is named once for each playlist that failed it. */
  readonly failures: RemotePlaylistEditFailure[] = [];
  readonly changedRemotePlaylistIds = new Set<string>();
  /** By the id of a remote playlist, the tracks that it holds no more, whoever removed them. */
  readonly gone = new Map<string, Set<Track>>();
  /** By the id of a remote playlist, the tracks that it has got. */
  readonly joined = new Map<string, readonly Track[]>();
  /** Left an imported copy of such a playlist. */
  readonly removedFromCopies = new Set<Track>();

  get changedRemote(): boolean {
    return this.changedRemotePlaylistIds.size > 0;
  }

  /** At the service or in a copy. */
  get hasChanges(): boolean {
    return this.changedRemote || this.removedFromCopies.size > 0;
  }

  get hasFailures(): boolean {
    return this.failures.length > 0;
  }

  get summary(): Readonly<Record<'addedCount' | 'removedCount' | 'failedCount', number>> {
    return {
      addedCount: countDistinct(this.confirmedAdded),
      removedCount: countDistinct([...this.confirmedRemoved, ...this.removedFromCopies]),
      failedCount: countDistinct(this.failures.map(({ track }) => track)),
    };
  }

  confirm({ tracks, addedTo = [], removedFrom = [] }: RemoteChange): void {
    for (const track of tracks) {
      if (addedTo.length > 0) this.confirmedAdded.add(track);
      if (removedFrom.length > 0) this.confirmedRemoved.add(track);
    }
    for (const id of addedTo) this.joined.set(id, [...(this.joined.get(id) ?? []), ...tracks]);
    for (const id of [...addedTo, ...removedFrom]) this.changedRemotePlaylistIds.add(id);
    this.#noteGone(tracks, removedFrom);
  }

  skipGone({ tracks, removedFrom = [] }: RemoteChange): void {
    this.skip(tracks);
    this.#noteGone(tracks, removedFrom);
  }

  skip(tracks: readonly Track[]): void {
    for (const track of tracks) this.skipped.add(track);
  }

  fail(tracks: readonly Track[], error: unknown): void {
    for (const track of tracks) this.failures.push({ track, error });
  }

  #noteGone(tracks: readonly Track[], playlistIds: readonly string[]): void {
    for (const id of playlistIds) this.gone.set(id, new Set([...(this.gone.get(id) ?? []), ...tracks]));
  }
}

function countDistinct(tracks: Iterable<Track>): number {
  return new Set(Array.from(tracks, (track) => (track.id === unsavedId ? partKey(track) : track.id))).size;
}
