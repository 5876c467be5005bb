import { type InitialFields, setFields } from './initial-fields';
import { unsavedId } from './stored-record';

const hourMs = 3_600_000;

/** A named, ordered list of tracks: made by hand, imported from a link, or a Mix that is fetched when it plays. */
export class Playlist {
  id = unsavedId;
  /** No two playlists share one. */
  name: string;
  description: string | null = null;
  coverUrl: string | null = null;
  /** The person chose the cover; imports and refreshes leave it alone. */
  hasCustomCover = false;
  /** The link that it was imported from, or the address that a short one led to. */
  sourceUrl: string | null = null;
  importSourceType: string | null = null;
  /** Null for no automatic refresh. */
  refreshIntervalHours: number | null = null;
  lastRefreshed: Date | null = null;
  notifyOnUpdate = true;
  ownerName: string | null = null;
  ownerUserId: string | null = null;
  useAuthForRefresh = false;
  /** Whose login the list was read with, as far as its service names that account. */
  accountUserId: string | null = null;
  isMix = false;
  mixPlaylistId: string | null = null;
  mixSeedVideoId: string | null = null;
  trackIds: number[] = [];
  createdAt = new Date();
  updatedAt: Date | null = null;
  sortOrder = 0;

  constructor(fields: InitialFields<Playlist, 'name'>) {
    this.name = fields.name;
    setFields<Playlist>(this, fields);
  }

  get isImported(): boolean {
    return this.sourceUrl !== null;
  }

  get trackCount(): number {
    return this.trackIds.length;
  }

  needsRefresh(now: Date): boolean {
    if (this.sourceUrl === null || this.refreshIntervalHours === null) return false;
    if (this.lastRefreshed === null) return true;
    const sinceRefreshMs = now.getTime() - this.lastRefreshed.getTime();
    // The clock was wrong then when it lies in the future.
    return sinceRefreshMs < 0 || sinceRefreshMs > this.refreshIntervalHours * hourMs;
  }

  /** An account may be shown another list than the one that this copy came from, as far as both are known. */
  isOfAnotherAccount(userId: string | null | undefined): boolean {
    if (!this.useAuthForRefresh || this.accountUserId === null || userId == null) return false;
    return this.accountUserId !== userId;
  }

  toString(): string {
    return `Playlist(id: ${this.id}, name: ${this.name}, trackCount: ${this.trackCount})`;
  }
}
