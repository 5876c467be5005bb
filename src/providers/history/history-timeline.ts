import { dayOf } from '../../core/formatting/local-time';
import type { PlayHistory } from '../../data/models/play-history';

export const historySortOrders = ['timeDesc', 'timeAsc', 'playCount'] as const;
export type HistorySortOrder = (typeof historySortOrders)[number];

/** Null lets all plays pass. */
export interface HistoryFilter {
  readonly selectedSource: string | null;
  readonly selectedDate: Date | null;
  readonly searchKeyword: string | null;
  readonly sortOrder: HistorySortOrder;
}

/** The plays of each day, by the time of its local midnight. */
export type GroupedHistory = ReadonlyMap<number, readonly PlayHistory[]>;

export interface HistoryDateHeaderRow {
  readonly kind: 'day';
  readonly day: number;
  readonly plays: readonly PlayHistory[];
}

interface HistoryTrackRow {
  readonly kind: 'play';
  readonly play: PlayHistory;
}

export type HistoryTimelineRow = HistoryDateHeaderRow | HistoryTrackRow;

/** `plays` run newest first. */
export function filterHistory(plays: readonly PlayHistory[], filter: HistoryFilter): readonly PlayHistory[] {
  const { selectedSource, selectedDate, searchKeyword, sortOrder } = filter;
  const day = selectedDate && dayOf(selectedDate);
  const keyword = searchKeyword?.toLowerCase() ?? '';
  const passing = plays.filter(
    ({ sourceType, playedAt, title, artist }) =>
      (selectedSource === null || sourceType === selectedSource) &&
      (day === null || dayOf(playedAt) === day) &&
      [title, artist].some((text) => text?.toLowerCase().includes(keyword)),
  );
  if (sortOrder === 'playCount') return mostPlayedFirst(passing);
  return sortOrder === 'timeAsc' ? passing.toReversed() : passing;
}

function mostPlayedFirst(plays: readonly PlayHistory[]): readonly PlayHistory[] {
  const playsOfTracks = [...groupBy(plays, ({ trackKey }) => trackKey).values()];
  return playsOfTracks.sort((a, b) => b.length - a.length).flat();
}

export function groupByDay(plays: readonly PlayHistory[]): GroupedHistory {
  return groupBy(plays, ({ playedAt }) => dayOf(playedAt));
}

function groupBy<Key>(plays: readonly PlayHistory[], keyOf: (play: PlayHistory) => Key): Map<Key, PlayHistory[]> {
  const groups = new Map<Key, PlayHistory[]>();
  for (const play of plays) {
    const group = groups.get(keyOf(play));
    if (group) group.push(play);
    else groups.set(keyOf(play), [play]);
  }
  return groups;
}

/** The days run newest first, however their plays are sorted. */
export function buildHistoryTimelineRows(
  days: GroupedHistory,
  collapsedDays: ReadonlySet<number>,
): readonly HistoryTimelineRow[] {
  return [...days]
    .sort(([a], [b]) => b - a)
    .flatMap(([day, plays]): HistoryTimelineRow[] => [
      { kind: 'day', day, plays },
      ...(collapsedDays.has(day) ? [] : plays).map((play) => ({ kind: 'play', play }) as const),
    ]);
}
