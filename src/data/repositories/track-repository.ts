import { Logger } from '../../core/logging/logger';
import { provider } from '../../state/provider';
import { changeRecord } from '../database/change-record';
import type { Collection } from '../database/collection';
import type { Database } from '../database/database';
import { watchDatabase } from '../database/database-provider';
import { lyricsMatchSchema } from '../database/schemas/lyrics-match-schema';
import { trackPlaylistTable, trackSchema } from '../database/schemas/track-schema';
import { unsavedId } from '../models/stored-record';
import type { Track } from '../models/track';
import { TrackKey, type TrackSourceIdentity } from '../models/track-key';
import { completeTrack, uniqueTracks } from './track-merge';

const log = new Logger('TrackRepository');

export const trackRepositoryProvider = provider('trackRepository', (ref) => new TrackRepository(watchDatabase(ref)));

/** The tracks of the library. Their place in playlists is changed by the `PlaylistMutationRepository` alone. */
export class TrackRepository {
  readonly #db: Database;
  readonly #tracks: Collection<Track>;

  constructor(db: Database) {
    this.#db = db;
    this.#tracks = db.collection(trackSchema);
  }

  async getById(id: number): Promise<Track | null> {
    return this.#tracks.get(id);
  }

  /** In the order of the ids, without those that have no track. */
  async getByIds(ids: readonly number[]): Promise<Track[]> {
    const tracks = await this.#tracks.getMany(ids);
    log.debug(`Found ${tracks.length}/${ids.length} tracks`);
    return tracks;
  }

  /** Any part will do. */
  async getBySourceId(sourceId: string, sourceType: string): Promise<Track | null> {
    return this.#tracks.first({
      where: `sourceId = ? AND data ->> 'sourceType' = ?`,
      parameters: [sourceId, sourceType],
    });
  }

  async getBySourceIds(sourceIds: readonly string[]): Promise<Track[]> {
    if (sourceIds.length === 0) return [];
    return this.#tracks.query({
      where: 'sourceId IN (SELECT value FROM json_each(?))',
      parameters: [JSON.stringify(sourceIds)],
    });
  }

  /** Without a cid, any part will do. */
  async getBySourceIdAndCid(sourceId: string, sourceType: string, cid: number | null): Promise<Track | null> {
    if (cid === null) return this.getBySourceId(sourceId, sourceType);
    return this.#tracks.first({
      where: 'sourcePageKey = ?',
      parameters: [TrackKey.format(sourceType, sourceId, cid)],
    });
  }

  /** The stored tracks by their `TrackKey`; tracks serve as identities too. */
  async getBySourceIdentities(identities: Iterable<TrackSourceIdentity>): Promise<Map<string, Track>> {
    const keys = new Set(Array.from(identities, TrackKey.of));
    if (keys.size === 0) return new Map();
    const found = await this.#tracks.query({
      where: 'sourcePageKey IN (SELECT value FROM json_each(?))',
      parameters: [JSON.stringify([...keys])],
    });
    const tracks = new Map<string, Track>();
    for (const track of found) {
      const key = TrackKey.of(track);
      if (!tracks.has(key)) tracks.set(key, track);
    }
    return tracks;
  }

  /** The stored track of this identity, with what it lacked, or the given one as a new track. */
  async getOrCreate(track: Track): Promise<Track> {
    return this.#db.writeTxn(async (tx) => {
      const repository = new TrackRepository(tx);
      const stored = await repository.getBySourceIdAndCid(track.sourceId, track.sourceType, track.cid);
      if (!stored) {
        log.debug(`Creating new track: ${track.title}`);
        await repository.refreshMemberships([track]);
        return repository.save(track);
      }
      log.debug(`Found existing track: ${stored.title} (id: ${stored.id})`);
      if (!completeTrack(stored, track, tx.now())) return stored;
      log.debug('Updating existing track with new data');
      return repository.save(stored);
    });
  }

  /** As `getOrCreate` for each, but a track without a cid is another than one with it. */
  async getOrCreateAll(tracks: readonly Track[]): Promise<Track[]> {
    if (tracks.length === 0) return [];
    log.debug(`getOrCreateAll: processing ${tracks.length} tracks`);
    const unique = uniqueTracks(tracks);
    const results = await this.#db.writeTxn(async (tx) => {
      const repository = new TrackRepository(tx);
      const known = await repository.getBySourceIdentities(unique);
      await repository.refreshMemberships(unique.filter((track) => !known.has(TrackKey.of(track))));
      const changed = unique.flatMap((track) => {
        const stored = known.get(TrackKey.of(track));
        if (stored) return completeTrack(stored, track, tx.now()) ? [stored] : [];
        known.set(TrackKey.of(track), track);
        return [track];
      });
      if (changed.length > 0) await repository.saveAll(changed);
      return known;
    });
    log.debug(`getOrCreateAll: returned ${tracks.length} tracks (${unique.length} unique)`);
    return tracks.map((track) => results.get(TrackKey.of(track)) ?? track);
  }

  /** For tracks that were stored once: what they remember of playlists counts no more, only what is stored now. */
  async refreshMemberships(tracks: readonly Track[]): Promise<void> {
    const once = tracks.filter(({ id }) => id !== unsavedId);
    const rows = await this.#tracks.getMany(once.map(({ id }) => id));
    const memberships = new Map(rows.map(({ id, playlistInfo }) => [id, playlistInfo]));
    for (const track of once) track.playlistInfo = memberships.get(track.id) ?? [];
  }

  /** A track without an id becomes a new one, whatever is stored. */
  async save(track: Track): Promise<Track> {
    track.updatedAt = this.#db.now();
    await this.#tracks.put(track);
    return track;
  }

  async saveAll(tracks: readonly Track[]): Promise<readonly Track[]> {
    log.debug(`Saving ${tracks.length} tracks`);
    const now = this.#db.now();
    for (const track of tracks) track.updatedAt = now;
    const ids = await this.#tracks.putMany(tracks);
    log.debug(`Saved ${tracks.length} tracks with ids: ${ids.join(', ')}`);
    return tracks;
  }

  /** Leaves `updatedAt` alone: nothing that a person sees has changed. */
  async updateBilibiliAid(id: number, bilibiliAid: number): Promise<void> {
    await changeRecord(this.#db, trackSchema, { where: 'id = ?', parameters: [id] }, (track) => {
      track.bilibiliAid = bilibiliAid;
    });
  }

  /** The track stays in the playlist. */
  async clearDownloadPathForPlaylist(id: number, playlistId: number): Promise<void> {
    await this.#db.writeTxn(async (tx) => {
      const repository = new TrackRepository(tx);
      const track = await repository.getById(id);
      if (!track?.playlistInfo.some((info) => info.playlistId === playlistId && info.isDownloaded)) return;
      track.clearDownloadPathForPlaylist(playlistId);
      await repository.save(track);
    });
  }

  async getAllTracksWithDownloads(): Promise<Track[]> {
    return this.#tracks.query({ where: `id IN (SELECT trackId FROM ${trackPlaylistTable} WHERE hasPath)` });
  }

  /** Tracks whose title or artist contains the text, in whatever letter case. */
  async search(query: string): Promise<Track[]> {
    if (query === '') return [];
    return this.#tracks.query({
      where: `id IN (SELECT id FROM Track WHERE contains_ignoring_case(title, ?) OR contains_ignoring_case(artist, ?))`,
      parameters: [query, query],
    });
  }

  async count(): Promise<number> {
    return this.#tracks.count();
  }

  /**
   * Deletes the tracks that neither a playlist nor the queue holds, with their lyrics. Answers how many. Asks for the
   * queue's tracks again when the deletion's turn has come.
   */
  async deleteOrphanTracks(queueTrackIds: () => readonly number[]): Promise<number> {
    log.debug(`Deleting orphan tracks (excluding ${queueTrackIds().length} queue tracks)...`);
    const hasOrphans = (await findOrphans(this.#db, queueTrackIds)).length > 0;
    if (!hasOrphans) {
      log.debug('No orphan tracks to delete');
      return 0;
    }
    const count = await this.#db.writeTxn(async (tx) => {
      // One may have joined a playlist or the queue since.
      const orphans = await findOrphans(tx, queueTrackIds);
      await tx.collection(trackSchema).deleteMany(orphans.map(({ id }) => id));
      await tx
        .collection(lyricsMatchSchema)
        .deleteWhere('trackUniqueKey IN (SELECT value FROM json_each(?))', [
          JSON.stringify(orphans.map(({ key }) => key)),
        ]);
      return orphans.length;
    });
    log.info(`Deleted ${count} orphan tracks and their lyrics matches`);
    return count;
  }
}

async function findOrphans(
  db: Database,
  queueTrackIds: () => readonly number[],
): Promise<{ id: number; key: string }[]> {
  const rows = await db.collection(trackSchema).select('id, sourcePageKey', {
    where: `id NOT IN (SELECT trackId FROM ${trackPlaylistTable} WHERE playlistId > 0)`,
  });
  const queued = new Set(queueTrackIds());
  return rows
    .map((row) => ({ id: Number(row.id), key: String(row.sourcePageKey) }))
    .filter(({ id }) => !queued.has(id));
}
