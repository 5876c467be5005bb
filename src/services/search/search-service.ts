import { isSourceFailure } from '../../core/errors/source-failure';
import { userMessageFor } from '../../core/errors/user-message';
import { WordedError } from '../../core/errors/worded-error';
import { Logger } from '../../core/logging/logger';
import type { LiveRoomFilter, LiveSearchResult } from '../../data/models/live-room';
import type { SearchHistory } from '../../data/models/search-history';
import { SourceIds } from '../../data/models/source-ids';
import type { Track } from '../../data/models/track';
import type { VideoPage } from '../../data/models/video-detail';
import {
  type SearchHistoryRepository,
  searchHistoryRepositoryProvider,
} from '../../data/repositories/search-history-repository';
import { type TrackRepository, trackRepositoryProvider } from '../../data/repositories/track-repository';
import type { LoadAccountHeaders, SearchOrder, SearchResult, SourceId } from '../../data/sources/capabilities';
import { type SourceManager, sourceManagerProvider } from '../../data/sources/source-manager';
import { t } from '../../i18n/texts';
import { provider } from '../../state/provider';
import { sourceAuthContextProvider } from '../account/source-auth-context';

const log = new Logger('Search');

const RESULTS_PER_PAGE = 20;

/** Pages by service, in the order in which the services answered. */
export type SearchResults = ReadonlyMap<SourceId, SearchResult>;

/** For each service that failed, a line that names it and says why. */
export type SearchFailures = ReadonlyMap<SourceId, string>;

export interface MultiSourceSearchResult {
  readonly results: SearchResults;
  readonly failures: SearchFailures;
}

/** Told whenever a service has answered or failed: what is there, and who is still to answer. */
export type SearchProgress = (results: SearchResults, awaited: readonly SourceId[]) => void;

export class SearchException extends WordedError {
  override readonly name = 'SearchException';
}

/** The usual words for what is missing or refused speak of a song; a search has none. */
export function searchFailureReason(error: unknown): string {
  const isRefusal = isSourceFailure(error) && (error.kind === 'unavailable' || error.kind === 'permissionDenied');
  return isRefusal ? t.error.serverErrorSubtitle : userMessageFor(error);
}

/** Logs the failure and words it. */
export function searchFailureMessage(message: string, error: unknown): string {
  log.error(message, error);
  return searchFailureReason(error);
}

export function sourceFailureLine(sourceId: SourceId, error: unknown): string {
  return `${SourceIds.displayNameFor(sourceId)}: ${searchFailureMessage(`Searching ${sourceId} failed`, error)}`;
}

export const searchServiceProvider = provider(
  'searchService',
  (ref) =>
    new SearchService(
      ref.watch(sourceManagerProvider),
      ref.watch(trackRepositoryProvider),
      ref.watch(searchHistoryRepositoryProvider),
      ref.watch(sourceAuthContextProvider).authForSearch,
    ),
);

/** Searches the services and the library, and remembers what was searched for. */
export class SearchService {
  readonly #sources: SourceManager;
  readonly #tracks: TrackRepository;
  readonly #history: SearchHistoryRepository;
  readonly #loadLogin: LoadAccountHeaders;

  constructor(
    sources: SourceManager,
    tracks: TrackRepository,
    history: SearchHistoryRepository,
    loadLogin: LoadAccountHeaders,
  ) {
    this.#sources = sources;
    this.#tracks = tracks;
    this.#history = history;
    this.#loadLogin = loadLogin;
  }

  /** Asks all services at once. Those that fail are told of in `failures`; the others' results count. */
  async searchOnline(
    query: string,
    order: SearchOrder,
    sourceIds: readonly SourceId[],
    signal?: AbortSignal,
    onProgress?: SearchProgress,
  ): Promise<MultiSourceSearchResult> {
    const results = new Map<SourceId, SearchResult>();
    const failures = new Map<SourceId, string>();
    if (query.trim() === '') return { results, failures };
    const awaited = new Set(sourceIds);
    const searchIn = async (sourceId: SourceId) => {
      try {
        const source = this.#sources.searchSource(sourceId);
        const options = { order, loadLogin: this.#loadLogin, signal };
        const result = await source?.search(query, 1, RESULTS_PER_PAGE, options);
        if (result) results.set(sourceId, result);
      } catch (error) {
        failures.set(sourceId, sourceFailureLine(sourceId, error));
      }
      awaited.delete(sourceId);
      onProgress?.(new Map(results), [...awaited]);
    };
    await Promise.all(sourceIds.map(searchIn));
    await this.#history.saveQuery(query);
    return { results, failures };
  }

  async searchSource(
    sourceId: SourceId,
    query: string,
    order: SearchOrder,
    page: number,
    signal?: AbortSignal,
  ): Promise<SearchResult> {
    const source = this.#sources.searchSource(sourceId);
    if (!source) throw new SearchException(t.error.sourceUnavailable({ source: SourceIds.displayNameFor(sourceId) }));
    return source.search(query, page, RESULTS_PER_PAGE, { order, loadLogin: this.#loadLogin, signal });
  }

  async searchLiveRooms(
    query: string,
    filter: LiveRoomFilter,
    page: number,
    signal?: AbortSignal,
  ): Promise<LiveSearchResult> {
    const source = this.#sources.liveSource;
    if (!source) throw new Error('Bilibili live source not registered');
    return source.searchLiveRooms(query, filter, page, { loadLogin: this.#loadLogin, signal });
  }

  /** What the playlists and the download folder hold. Other tracks are stored too, for the queue. */
  async searchLocal(query: string): Promise<readonly Track[]> {
    if (query.trim() === '') return [];
    return (await this.#tracks.search(query)).filter(({ playlistInfo }) => playlistInfo.length > 0);
  }

  /** The parts of a video; none for a service without such videos. The track learns how many there are. */
  async loadVideoPagesForTrack(track: Track): Promise<readonly VideoPage[]> {
    const source = this.#sources.pagedVideoSource(track.sourceType);
    if (!source) return [];
    const pages = await source.getVideoPages(track.sourceId);
    track.pageCount = pages.length;
    return pages;
  }

  getSearchHistory(): Promise<readonly SearchHistory[]> {
    return this.#history.getRecent();
  }

  deleteSearchHistory(id: number): Promise<void> {
    return this.#history.deleteById(id);
  }

  clearSearchHistory(): Promise<void> {
    return this.#history.clear();
  }
}
