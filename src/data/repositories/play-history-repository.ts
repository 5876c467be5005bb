import { dayOf } from '../../core/formatting/local-time';
import type { SqlValue } from '../../platform/database';
import { provider } from '../../state/provider';
import type { Stream } from '../../state/stream';
import type { Collection } from '../database/collection';
import type { Database } from '../database/database';
import { watchDatabase } from '../database/database-provider';
import { playHistorySchema } from '../database/schemas/play-history-schema';
import { PlayHistory } from '../models/play-history';
import { PlayHistoryStats } from '../models/play-history-stats';
import type { Track } from '../models/track';

const recentTracks = 10;
/** Plays of the same millisecond: the later one has the higher id. */
const newestFirst = 'playedAt DESC, id DESC';
/** The plays that no later one of their track follows. SQLite looks for them from the newest on, until it has enough. */
const lastPlays = `
  SELECT id FROM PlayHistory AS play
  WHERE id = (SELECT id FROM PlayHistory WHERE trackKey = play.trackKey ORDER BY ${newestFirst} LIMIT 1)
  ORDER BY ${newestFirst} LIMIT ?`;

export const historySortOrders = ['timeDesc', 'timeAsc', 'playCount'] as const;
export type HistorySortOrder = (typeof historySortOrders)[number];

const orders: Record<HistorySortOrder, string> = {
  timeDesc: newestFirst,
  timeAsc: 'playedAt, id',
  // The plays of a track stand together.
  playCount: `COUNT(*) OVER (PARTITION BY trackKey) DESC, MAX(playedAt) OVER (PARTITION BY trackKey) DESC, ${newestFirst}`,
};

/** Null lets all plays pass. */
export interface HistoryFilter {
  readonly selectedSource: string | null;
  readonly selectedDate: Date | null;
  readonly searchKeyword: string | null;
  readonly sortOrder: HistorySortOrder;
}

/** A play among many, without what it shows. */
export type FoundPlay = readonly [id: number, playedAt: number];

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

  /** The plays that pass, all of them unless there is a limit. */
  findPlays({ sortOrder, ...filter }: HistoryFilter, limit?: number): Promise<FoundPlay[]> {
    return this.#plays.selectTuples('id, playedAt', { ...conditionsOf(filter), orderBy: orders[sortOrder], limit });
  }

  /** In the order of the ids, without those that are gone. */
  getPlays(ids: readonly number[]): Promise<PlayHistory[]> {
    return this.#plays.getMany(ids);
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

function conditionsOf({ selectedSource, selectedDate, searchKeyword }: Omit<HistoryFilter, 'sortOrder'>) {
  const conditions: string[] = [];
  const parameters: SqlValue[] = [];
  const demand = (condition: string, ...values: SqlValue[]) => {
    conditions.push(condition);
    parameters.push(...values);
  };
  if (selectedSource) demand(`trackKey GLOB ? || ':*'`, selectedSource);
  if (selectedDate) demand('playedAt >= ? AND playedAt < ?', dayOf(selectedDate), dayOf(selectedDate, 1));
  if (searchKeyword) {
    const shown = ['title', 'artist', 'parentTitle'];
    const matches = shown.map((text) => `contains_ignoring_case(data ->> '${text}', ?)`);
    demand(`json_valid(data) AND (${matches.join(' OR ')})`, ...shown.map(() => searchKeyword));
  }
  return conditions.length > 0 ? { where: conditions.join(' AND '), parameters } : {};
}
