import type { LiveRoomFilter, LiveSearchResult } from '../../data/models/live-room';
import { SourceIds } from '../../data/models/source-ids';
import type { Track } from '../../data/models/track';
import type { SearchOrder, SourceId } from '../../data/sources/capabilities';
import type { SearchResults } from '../../services/search/search-service';

export interface SearchState {
  /** As it was submitted; empty before the first search. */
  readonly query: string;
  readonly localResults: readonly Track[];
  readonly onlineResults: SearchResults;
  /** Services whose first page is still to come, while those of others are shown already. */
  readonly awaitedSources: readonly SourceId[];
  readonly isLoading: boolean;
  readonly error: string | null;
  /** Why the page after those that are shown did not come. */
  readonly nextPageError: string | null;
  /** Null for all services. */
  readonly selectedSource: SourceId | null;
  /** The last page loaded from each service. */
  readonly currentPages: ReadonlyMap<SourceId, number>;
  readonly searchOrder: SearchOrder;
  /** Set while live rooms are searched instead of tracks. */
  readonly liveRoomFilter: LiveRoomFilter | null;
  readonly liveRoomResults: LiveSearchResult | null;
  readonly liveRoomPage: number;
}

export const initialSearchState: SearchState = {
  query: '',
  localResults: [],
  onlineResults: new Map(),
  awaitedSources: [],
  isLoading: false,
  error: null,
  nextPageError: null,
  selectedSource: null,
  currentPages: new Map(),
  searchOrder: 'relevance',
  liveRoomFilter: null,
  liveRoomResults: null,
  liveRoomPage: 1,
};

const allSources: readonly SourceId[] = [SourceIds.bilibili, SourceIds.youtube, SourceIds.netease];

export function sourceTypesForSearch({ selectedSource }: SearchState): readonly SourceId[] {
  return selectedSource === null ? allSources : [selectedSource];
}

export function hasOnlineTracks({ onlineResults }: SearchState): boolean {
  return [...onlineResults.values()].some(({ tracks }) => tracks.length > 0);
}

/** Nothing online can be shown yet. */
export function isFirstPageAwaited(state: SearchState): boolean {
  return state.isLoading && !hasOnlineTracks(state);
}

export function hasResults(state: SearchState): boolean {
  return state.localResults.length > 0 || hasOnlineTracks(state) || (state.liveRoomResults?.rooms.length ?? 0) > 0;
}

export function hasMoreOnlineResults({ onlineResults }: SearchState): boolean {
  return [...onlineResults.values()].some(({ hasMore }) => hasMore);
}

/**
 * The online tracks as they are shown: the most played first, or the first of each service, then the second of
 * each, and so on. Null keeps the place of a track that an awaited service will bring.
 */
export function mixedOnlineTracks(state: SearchState): readonly (Track | null)[] {
  const lists = Array.from(state.onlineResults.values(), ({ tracks }) => tracks);
  if (state.searchOrder === 'playCount') {
    return lists.flat().sort((a, b) => (b.viewCount ?? 0) - (a.viewCount ?? 0));
  }
  const rounds = Math.max(0, ...lists.map(({ length }) => length));
  return Array.from({ length: rounds }, (_, round) => [
    ...lists.flatMap((tracks) => tracks[round] ?? []),
    ...state.awaitedSources.map(() => null),
  ]).flat();
}
