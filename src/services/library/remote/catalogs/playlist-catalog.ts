import { Logger } from '../../../../core/logging/logger';
import type { Track } from '../../../../data/models/track';
import type { PrivacyStatus } from '../../../account/youtube/youtube-playlist-service';
import type { Holding } from '../playlist-marks';

const log = new Logger('RemotePlaylist');

export interface AccountPlaylist {
  readonly id: string;
  readonly name: string;
  readonly trackCount: number;
  readonly coverUrl: string | null;
  /** Its page, from which it can be imported. */
  readonly url: string;
  /** The folder that a Bilibili account begins with. */
  readonly isDefault?: boolean;
}

interface PlaylistsForTracks {
  readonly playlists: readonly AccountPlaylist[];
  /** Which of them hold which of the tracks, a few at a time. The service is asked only while this is read. */
  readonly holdings: AsyncIterable<readonly Holding[]> | Iterable<readonly Holding[]>;
}

/** The playlists of an account, in the same words for every service. */
export interface PlaylistCatalog {
  list(): Promise<readonly AccountPlaylist[]>;
  /** Those that can take tracks. */
  listFor(tracks: readonly Track[]): Promise<PlaylistsForTracks>;
  create(name: string, privacy: PrivacyStatus): Promise<AccountPlaylist>;
}

/** What can't be looked up counts as not held. */
export function nothingHeld(error: unknown): never[] {
  log.warning(`Could not find out what a playlist holds: ${error}`);
  return [];
}

export function holdingsOf(playlistId: string, sourceIds: Promise<Iterable<string>>): Promise<Holding[]> {
  return sourceIds.then((ids) => Array.from(ids, (sourceId): Holding => [playlistId, sourceId]), nothingHeld);
}
