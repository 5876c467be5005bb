import type { LiveRoomFilter, LiveSearchResult } from '../../data/models/live-room';
import { SourceIds } from '../../data/models/source-ids';
import type { Track } from '../../data/models/track';
import type { SearchOrder, SearchResult, SourceId } from '../../data/sources/capabilities';
import type { SearchFailures, SearchResults } from '../../services/search/search-service';

export interface SearchState {
  /** As it was submitted; empty before the first search. */
  readonly query: string;
  readonly localResults: readonly Track[];
  /** First pages, and then what came later, together or alone: nothing moves what is shown already. */
  readonly onlinePages: readonly SearchResults[];
  /** Services whose first page is still to come, while those of others are shown already. */
  readonly awaitedSources: readonly SourceId[];
  /** Services that are asked for a further page, or once more for one that did not come. */
  readonly askedSources: readonly SourceId[];
  /** Why the next page of a service did not come, which is the first where it has none yet. */
  readonly failures: SearchFailures;
  /** A search is under way, or the next page of live rooms. */
  readonly isLoading: boolean;
  readonly error: string | null;
  /** Why the live rooms after those that are shown did not come. */
  readonly nextPageError: string | null;
  /** Null for all services. */
  readonly selectedSource: SourceId | null;
  readonly searchOrder: SearchOrder;
  /** Set while live rooms are searched instead of tracks. */
  readonly liveRoomFilter: LiveRoomFilter | null;
  readonly liveRoomResults: LiveSearchResult | null;
  readonly liveRoomPage: number;
}

export const initialSearchState: SearchState = {
  query: '',
  localResults: [],
  onlinePages: [],
  awaitedSources: [],
  askedSources: [],
  failures: new Map(),
  isLoading: false,
  error: null,
  nextPageError: null,
  selectedSource: null,
  searchOrder: 'relevance',
  liveRoomFilter: null,
  liveRoomResults: null,
  liveRoomPage: 1,
};

const allSources: readonly SourceId[] = [SourceIds.bilibili, SourceIds.youtube, SourceIds.netease];

export function sourceTypesForSearch({ selectedSource }: SearchState): readonly SourceId[] {
  return selectedSource === null ? allSources : [selectedSource];
}

export function hasOnlineTracks({ onlinePages }: SearchState): boolean {
  return onlinePages.some((pages) => [...pages.values()].some(({ tracks }) => tracks.length > 0));
}

/** Nothing online can be shown yet. */
export function isFirstPageAwaited(state: SearchState): boolean {
  return state.isLoading && !hasOnlineTracks(state);
}

export function hasResults(state: SearchState): boolean {
  return state.localResults.length > 0 || hasOnlineTracks(state) || (state.liveRoomResults?.rooms.length ?? 0) > 0;
}

/** One for each service that has answered. */
function lastPages({ onlinePages }: SearchState): ReadonlyMap<SourceId, SearchResult> {
  return new Map(onlinePages.flatMap((pages) => [...pages]));
}

export function nextPageOf(sourceId: SourceId, state: SearchState): number {
  return (lastPages(state).get(sourceId)?.page ?? 0) + 1;
}

/** Those that are asked when the list goes on. One that failed waits until no other has more, and so holds up none. */
export function sourcesWithMore(state: SearchState): readonly SourceId[] {
  const sources = [...lastPages(state)].filter(([, { hasMore }]) => hasMore).map(([sourceId]) => sourceId);
  const answering = sources.filter((sourceId) => !state.failures.has(sourceId));
  return answering.length > 0 ? answering : sources;
}

/** The online tracks as they are shown. Null keeps the place of a track that an awaited service will bring. */
export function mixedOnlineTracks(state: SearchState): readonly (Track | null)[] {
  return state.onlinePages.flatMap((pages) => mixedPages(pages, state));
}

/** The most played first, or the first of each service, then the second of each, and so on. */
function mixedPages(pages: SearchResults, state: SearchState): readonly (Track | null)[] {
  const lists = Array.from(pages.values(), ({ tracks }) => tracks);
  if (state.searchOrder === 'playCount') {
    return lists.flat().sort((a, b) => (b.viewCount ?? 0) - (a.viewCount ?? 0));
  }
  const rounds = Math.max(0, ...lists.map(({ length }) => length));
  return Array.from({ length: rounds }, (_, round) => [
    ...lists.flatMap((tracks) => tracks[round] ?? []),
    ...state.awaitedSources.map(() => null),
  ]).flat();
}
