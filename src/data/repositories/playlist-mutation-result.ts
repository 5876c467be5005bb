import { type InitialFields, setFields } from '../models/initial-fields';

/** What a change of a playlist did to each track. */
export class PlaylistMutationResult {
  playlistId: number;
  /** Whose views must refresh. Empty when there was no playlist, or nothing to do. */
  affectedPlaylistIds: readonly number[] = [];
  /** New members. */
  addedTrackIds: readonly number[] = [];
  /** Members in one of the two places that record it, now in both. */
  repairedTrackIds: readonly number[] = [];
  /** Members with nothing to change. */
  skippedTrackIds: readonly number[] = [];
  removedTrackIds: readonly number[] = [];
  /** Other tracks that were stored anew. */
  updatedTrackIds: readonly number[] = [];
  /** Why single tracks of a refresh could not be stored. */
  failures: readonly string[] = [];
  trackListChanged = false;
  coverChanged = false;
  /** The refresh could not take the fetched list as complete, so nothing left the playlist. */
  remoteListPartial = false;

  constructor(fields: InitialFields<PlaylistMutationResult, 'playlistId'>) {
    this.playlistId = fields.playlistId;
    setFields<PlaylistMutationResult>(this, fields);
  }

  get addedCount(): number {
    return this.addedTrackIds.length;
  }

  get repairedCount(): number {
    return this.repairedTrackIds.length;
  }

  get skippedCount(): number {
    return this.skippedTrackIds.length;
  }

  get removedCount(): number {
    return this.removedTrackIds.length;
  }
}
