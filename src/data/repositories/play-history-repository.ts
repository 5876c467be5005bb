import { dayOf } from '../../core/formatting/local-time';
import { provider } from '../../state/provider';
import type { Stream } from '../../state/stream';
import type { Collection } from '../database/collection';
import type { Database } from '../database/database';
import { watchDatabase } from '../database/database-provider';
import { playHistorySchema } from '../database/schemas/play-history-schema';
import { PlayHistory } from '../models/play-history';
import { PlayHistoryStats } from '../models/play-history-stats';
import type { Track } from '../models/track';

const snapshotSize = 1000;
const recentTracks = 10;
/** Plays of the same millisecond: the later one has the higher id. */
const newestFirst = 'playedAt DESC, id DESC';
/** The plays that no later one of their track follows. SQLite looks for them from the newest on, until it has enough. */
const lastPlays = `
  SELECT id FROM PlayHistory AS play
  WHERE id = (SELECT id FROM PlayHistory WHERE trackKey = play.trackKey ORDER BY ${newestFirst} LIMIT 1)
  ORDER BY ${newestFirst} LIMIT ?`;

export const playHistoryRepositoryProvider = provider(
  'playHistoryRepository',
  (ref) => new PlayHistoryRepository(watchDatabase(ref)),
);

export class PlayHistoryRepository {
  readonly #db: Database;
  readonly #plays: Collection<PlayHistory>;

  constructor(db: Database) {
    this.#db = db;
    this.#plays = db.collection(playHistorySchema);
  }

  async addHistory(track: Track): Promise<void> {
    await this.#plays.put(PlayHistory.fromTrack(track, this.#db.now()));
  }

  /** Tells of every change, from now on. */
  watchHistory(): Stream<void> {
    return this.#plays.commits;
  }

  /** The newest plays, as many as a page can show. */
  loadHistorySnapshot(): Promise<PlayHistory[]> {
    return this.#plays.query({ orderBy: newestFirst, limit: snapshotSize });
  }

  async deleteHistory(id: number): Promise<void> {
    await this.#plays.delete(id);
  }

  /** Answers how many there were. */
  deleteHistories(ids: readonly number[]): Promise<number> {
    return this.#plays.deleteMany(ids);
  }

  /** Answers how many plays the track had. */
  deleteAllForTrack(trackKey: string): Promise<number> {
    return this.#plays.deleteWhere('trackKey = ?', [trackKey]);
  }

  async clearAllHistory(): Promise<void> {
    await this.#plays.clear();
  }

  async getHistoryStats(): Promise<PlayHistoryStats> {
    const now = this.#db.now();
    const daysSinceMonday = (now.getDay() + 6) % 7;
    const today = dayOf(now);
    const week = dayOf(now, -daysSinceMonday);
    const [sums] = await this.#plays.select(
      `COUNT(*) AS totalCount,
       TOTAL(durationMs) AS totalDurationMs,
       COUNT(*) FILTER (WHERE playedAt >= ?) AS weekCount,
       TOTAL(durationMs) FILTER (WHERE playedAt >= ?) AS weekDurationMs,
       COUNT(*) FILTER (WHERE playedAt >= ?) AS todayCount,
       TOTAL(durationMs) FILTER (WHERE playedAt >= ?) AS todayDurationMs`,
      { parameters: [week, week, today, today] },
    );
    return new PlayHistoryStats(sums);
  }

  /** The last play of each of the tracks that played last. */
  getRecentHistoryDistinct(): Promise<PlayHistory[]> {
    return this.#plays.query({ where: `id IN (${lastPlays})`, parameters: [recentTracks], orderBy: newestFirst });
  }
}
