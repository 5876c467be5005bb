import { provider } from '../../state/provider';
import type { Stream } from '../../state/stream';
import { changeRecord } from '../database/change-record';
import type { Collection, Query } from '../database/collection';
import type { Database } from '../database/database';
import { watchDatabase } from '../database/database-provider';
import { lyricsMatchSchema } from '../database/schemas/lyrics-match-schema';
import type { LyricsMatch } from '../models/lyrics-match';

export const lyricsRepositoryProvider = provider('lyricsRepository', (ref) => new LyricsRepository(watchDatabase(ref)));

export class LyricsRepository {
  readonly #db: Database;
  readonly #matches: Collection<LyricsMatch>;

  constructor(db: Database) {
    this.#db = db;
    this.#matches = db.collection(lyricsMatchSchema);
  }

  getByTrackKey(trackKey: string): Promise<LyricsMatch | null> {
    return this.#matches.first(ofTrack(trackKey));
  }

  /** The match now and after each change of it. */
  watchByTrackKey(trackKey: string): Stream<LyricsMatch | null> {
    return this.#matches.watchFirst(ofTrack(trackKey));
  }

  /** Replaces an earlier match of the same track. */
  async save(match: LyricsMatch): Promise<void> {
    await this.#matches.put(match);
  }

  async delete(trackKey: string): Promise<void> {
    await this.#matches.deleteWhere('trackUniqueKey = ?', [trackKey]);
  }

  async updateOffset(trackKey: string, offsetMs: number): Promise<void> {
    await changeRecord(this.#db, lyricsMatchSchema, ofTrack(trackKey), (match) => {
      match.offsetMs = offsetMs;
    });
  }
}

function ofTrack(trackKey: string): Query {
  return { where: 'trackUniqueKey = ?', parameters: [trackKey] };
}
