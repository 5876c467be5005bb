import type { Database } from '../database/database';
import { lyricsMatchSchema } from '../database/schemas/lyrics-match-schema';
import { playHistorySchema } from '../database/schemas/play-history-schema';
import { playlistSchema } from '../database/schemas/playlist-schema';
import { radioStationSchema } from '../database/schemas/radio-station-schema';
import { searchHistorySchema } from '../database/schemas/search-history-schema';
import { settingsSchema } from '../database/schemas/settings-schema';
import { trackSchema } from '../database/schemas/track-schema';
import type { LyricsMatch } from '../models/lyrics-match';
import type { PlayHistory } from '../models/play-history';
import type { Playlist } from '../models/playlist';
import type { RadioStation } from '../models/radio-station';
import type { SearchHistory } from '../models/search-history';
import type { Settings } from '../models/settings';
import type { Track } from '../models/track';
import { PlaylistMutationRepository } from './playlist-mutation-repository';

export interface BackupImportTrack {
  /** Its `TrackKey`. */
  readonly trackKey: string;
  readonly track: Track;
}

export interface BackupImportPlaylist {
  /** Without tracks: they join by their keys. */
  readonly playlist: Playlist;
  readonly trackKeys: readonly string[];
  /** As in the backup, whatever the tracks' joining makes of it. */
  readonly coverUrl: string | null;
  readonly hasCustomCover: boolean;
  readonly updatedAt: Date | null;
}

/** New records that an import writes, all or none. */
export interface BackupImportBatch {
  /** The ids of the tracks that the library had, by key. */
  readonly existingTrackIds: ReadonlyMap<string, number>;
  readonly tracks: readonly BackupImportTrack[];
  readonly playlists: readonly BackupImportPlaylist[];
  readonly playHistory: readonly PlayHistory[];
  readonly searchHistory: readonly SearchHistory[];
  readonly radioStations: readonly RadioStation[];
  readonly lyricsMatches: readonly LyricsMatch[];
  /** Replaces the present ones; null leaves them. */
  readonly settings: Settings | null;
}

/** Reads whole collections for a backup and writes what a backup brings. */
export class BackupRepository {
  readonly #db: Database;

  constructor(db: Database) {
    this.#db = db;
  }

  allTracks(): Promise<Track[]> {
    return this.#db.collection(trackSchema).all();
  }

  allPlaylists(): Promise<Playlist[]> {
    return this.#db.collection(playlistSchema).all();
  }

  allPlayHistory(): Promise<PlayHistory[]> {
    return this.#db.collection(playHistorySchema).all();
  }

  allSearchHistory(): Promise<SearchHistory[]> {
    return this.#db.collection(searchHistorySchema).all();
  }

  allRadioStations(): Promise<RadioStation[]> {
    return this.#db.collection(radioStationSchema).all();
  }

  allLyricsMatches(): Promise<LyricsMatch[]> {
    return this.#db.collection(lyricsMatchSchema).all();
  }

  settingsOrNull(): Promise<Settings | null> {
    return this.#db.collection(settingsSchema).get(0);
  }

  async writeImport(batch: BackupImportBatch): Promise<void> {
    await this.#db.writeTxn(async (tx) => {
      await tx.collection(trackSchema).putMany(batch.tracks.map(({ track }) => track));
      const imported = new Map(batch.tracks.map(({ track }) => [track.id, track]));
      const trackIds = new Map([
        ...batch.existingTrackIds,
        ...batch.tracks.map(({ trackKey, track }) => [trackKey, track.id] as const),
      ]);
      for (const entry of batch.playlists) await importPlaylist(tx, entry, trackIds, imported);

      await tx.collection(playHistorySchema).putMany(batch.playHistory);
      await tx.collection(searchHistorySchema).putMany(batch.searchHistory);
      await tx.collection(radioStationSchema).putMany(batch.radioStations);
      await tx.collection(lyricsMatchSchema).putMany(batch.lyricsMatches);
      if (batch.settings) await tx.collection(settingsSchema).put(batch.settings);
    });
  }
}

async function importPlaylist(
  tx: Database,
  { playlist, trackKeys, coverUrl, hasCustomCover, updatedAt }: BackupImportPlaylist,
  trackIds: ReadonlyMap<string, number>,
  imported: ReadonlyMap<number, Track>,
): Promise<void> {
  const playlists = tx.collection(playlistSchema);
  const tracks = tx.collection(trackSchema);
  const id = await playlists.put(playlist);
  const memberIds = trackKeys.flatMap((key) => trackIds.get(key) ?? []);
  await new PlaylistMutationRepository(tx).addTracksInTxn(id, await tracks.getMany(memberIds));

  // Joining counted as a change today and chose a cover; the backup knows better.
  const members = await tracks.getMany([...new Set(memberIds)]);
  const dated = members.flatMap((member) => {
    const earlier = imported.get(member.id)?.updatedAt;
    return earlier ? [Object.assign(member, { updatedAt: earlier })] : [];
  });
  await tracks.putMany(dated);
  const stored = await playlists.get(id);
  if (!stored) return;
  Object.assign(stored, { coverUrl, hasCustomCover, updatedAt: updatedAt ?? stored.updatedAt });
  await playlists.put(stored);
}
