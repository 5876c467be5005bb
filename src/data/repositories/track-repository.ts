import { Logger } from '../../core/logging/logger';
import { provider } from '../../state/provider';
import { changeRecord } from '../database/change-record';
import type { Collection } from '../database/collection';
import type { Database } from '../database/database';
import { watchDatabase } from '../database/database-provider';
import { lyricsMatchSchema } from '../database/schemas/lyrics-match-schema';
import { trackPlaylistTable, trackSchema } from '../database/schemas/track-schema';
import { TrackIndex } from '../models/same-track';
import type { Track } from '../models/track';
import { TrackKey } from '../models/track-key';
import { LyricsRepository } from './lyrics-repository';
import { asNewTrack, completeTrack, uniqueTracks } from './track-merge';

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

  async totalDurationMs(ids: readonly number[]): Promise<number> {
    const [row] = await this.#tracks.select("SUM(data ->> 'durationMs') AS total", {
      where: 'json_valid(data) AND id IN (SELECT value FROM json_each(?))',
      parameters: [JSON.stringify(ids)],
    });
    return Number(row?.total ?? 0);
  }

  /** The videos that these tracks are, or are parts of. */
  async sourceIdsOf(ids: readonly number[]): Promise<ReadonlySet<string>> {
    const rows = await this.#tracks.select('sourceId', {
      where: 'id IN (SELECT value FROM json_each(?))',
      parameters: [JSON.stringify(ids)],
    });
    return new Set(rows.map((row) => String(row.sourceId)));
  }

  /** Every part of these videos, of whatever service. */
  async getBySourceIds(sourceIds: readonly string[]): Promise<Track[]> {
    if (sourceIds.length === 0) return [];
    return this.#tracks.query({
      where: 'sourceId IN (SELECT value FROM json_each(?))',
      parameters: [JSON.stringify(sourceIds)],
    });
  }

  /**
   * Whether the library holds these tracks: the stored one for each given one that it has. Only this counts; the `id`
   * and the `playlistInfo` of a given track may be those of a record that has changed or gone since.
   */
  async getBySourceIdentities(tracks: readonly Track[]): Promise<Map<Track, Track>> {
    const library = new TrackIndex(await this.getBySourceIds(tracks.map(({ sourceId }) => sourceId)));
    return library.match(tracks);
  }

  async getBySourceIdentity(track: Track): Promise<Track | null> {
    return (await this.getBySourceIdentities([track])).get(track) ?? null;
  }

  /** For each track the stored one, with what it lacked, or the given one as a new track. */
  async getOrCreateAll(tracks: readonly Track[]): Promise<Track[]> {
    if (tracks.length === 0) return [];
    log.debug(`getOrCreateAll: processing ${tracks.length} tracks`);
    const unique = uniqueTracks(tracks);
    const held = await this.#db.writeTxn(async (tx) => {
      const repository = new TrackRepository(tx);
      const known = await repository.getBySourceIdentities(unique);
      const withoutCid = [...known.values()].filter(({ cid }) => cid === null);
      const changed = unique.flatMap((track) => {
        const stored = known.get(track);
        if (!stored) return [asNewTrack(track)];
        return completeTrack(stored, track, tx.now()) ? [stored] : [];
      });
      if (changed.length > 0) await repository.saveAll(changed);
      await new LyricsRepository(tx).followToPartKeys(withoutCid);
      return new TrackIndex(unique.map((track) => known.get(track) ?? track));
    });
    log.debug(`getOrCreateAll: returned ${tracks.length} tracks (${unique.length} unique)`);
    return tracks.map((track) => held.find(track) ?? track);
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

  /** Forgets these files, whichever tracks name them. Answers the playlists that lost one, ascending. */
  async clearDownloadPaths(isGone: (path: string) => boolean): Promise<number[]> {
    return this.#db.writeTxn(async (tx) => {
      const repository = new TrackRepository(tx);
      const tracks = (await repository.getAllTracksWithDownloads()).filter((track) =>
        track.allDownloadPaths.some(isGone),
      );
      const playlistIds = tracks.flatMap((track) => track.clearDownloadPaths(isGone)).map((info) => info.playlistId);
      if (tracks.length > 0) await repository.saveAll(tracks);
      return [...new Set(playlistIds)].filter((id) => id > 0).sort((a, b) => a - b);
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
   * Deletes the tracks that neither a playlist nor the player holds, with their lyrics, unless these were picked or timed
   * by hand: the history plays such tracks again. Answers how many. Asks for the player's tracks again when the
   * deletion's turn has come.
   */
  async deleteOrphanTracks(playerTracks: () => readonly Track[]): Promise<number> {
    log.debug(`Deleting orphan tracks (excluding ${playerTracks().length} tracks of the player)...`);
    const hasOrphans = (await findOrphans(this.#db, playerTracks)).length > 0;
    if (!hasOrphans) {
      log.debug('No orphan tracks to delete');
      return 0;
    }
    const count = await this.#db.writeTxn(async (tx) => {
      // One may have joined a playlist or the queue since.
      const orphans = await findOrphans(tx, playerTracks);
      await tx.collection(trackSchema).deleteMany(orphans.map(({ id }) => id));
      await tx.collection(lyricsMatchSchema).deleteWhere(
        `trackUniqueKey IN (SELECT value FROM json_each(?))
             AND data ->> 'isPicked' IS NOT TRUE AND data ->> 'offsetMs' = 0`,
        [JSON.stringify(orphans.map(({ key }) => key))],
      );
      return orphans.length;
    });
    log.info(`Deleted ${count} orphan tracks and their lyrics matches`);
    return count;
  }
}

async function findOrphans(db: Database, playerTracks: () => readonly Track[]): Promise<{ id: number; key: string }[]> {
  const rows = await db.collection(trackSchema).select('id, sourcePageKey', {
    where: `id NOT IN (SELECT trackId FROM ${trackPlaylistTable} WHERE playlistId > 0)`,
  });
  // What begins to play has no record in hand, and may not know yet which part of its video it is.
  const held = new Set(playerTracks().map(({ groupKey }) => groupKey));
  return rows
    .map((row) => ({ id: Number(row.id), key: String(row.sourcePageKey) }))
    .filter(({ key }) => !held.has(TrackKey.groupOf(key)));
}
