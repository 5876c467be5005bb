import { HttpClient } from '../../../core/http/http-client';
import { Logger } from '../../../core/logging/logger';
import type { Track } from '../../../data/models/track';
import type { SourceId } from '../../../data/sources/capabilities';
import { NeteasePlaylistSource } from '../../../data/sources/playlist_import/netease-playlist-source';
import {
  type ImportedPlaylist,
  type ImportedTrack,
  type MatchedTrack,
  type PlaylistImportSource,
  type PlaylistSource,
  searchQuery,
} from '../../../data/sources/playlist_import/playlist-import-source';
import { QQMusicPlaylistSource } from '../../../data/sources/playlist_import/qq-music-playlist-source';
import { SpotifyPlaylistSource } from '../../../data/sources/playlist_import/spotify-playlist-source';
import { SourceHttpPolicy } from '../../../data/sources/source-http-policy';
import { type SourceManager, sourceManagerProvider } from '../../../data/sources/source-manager';
import { t } from '../../../i18n/texts';
import type { Clock } from '../../../platform/clock';
import { platformProvider } from '../../../platform-provider';
import { provider } from '../../../state/provider';
import { ImportException, wordedForPlaylist } from '../import-exception';
import { sortByRelevance } from './sort-by-relevance';

const log = new Logger('PlaylistImportService');

const CANDIDATES_A_SERVICE = 40;
const RESULTS_A_SONG = 5;
const PAUSE_MS = { all: 1000, bilibiliOnly: 800, youtubeOnly: 800 };
const SERVICES = { bilibiliOnly: 'bilibili', youtubeOnly: 'youtube' };

/** Where the songs are searched. */
export type SearchSourceConfig = 'all' | 'bilibiliOnly' | 'youtubeOnly';

export interface MatchingProgress {
  readonly current: number;
  /** 0 while the playlist is fetched. */
  readonly total: number;
  readonly currentItem: string;
}

export interface MatchingRun {
  /** Ends the run before its next song. */
  readonly signal: AbortSignal;
  onProgress(progress: MatchingProgress): void;
}

export interface PlaylistImportResult {
  readonly playlist: ImportedPlaylist;
  /** One for each song, in their order. */
  readonly matchedTracks: readonly MatchedTrack[];
}

export const playlistImportServiceProvider = provider('playlistImportService', (ref) => {
  const { http, clock } = ref.watch(platformProvider);
  const readers = [
    new NeteasePlaylistSource(SourceHttpPolicy.createApiClient(http, 'netease')),
    new QQMusicPlaylistSource(new HttpClient(http)),
    new SpotifyPlaylistSource(new HttpClient(http)),
  ];
  return new PlaylistImportService(ref.watch(sourceManagerProvider), readers, clock);
});

export function describeSong({ title, artists }: ImportedTrack): string {
  return `${title} - ${artists.join(' / ')}`;
}

/** Reads a playlist of another platform and looks for each of its songs where QOR can play it. Stores nothing. */
export class PlaylistImportService {
  readonly #sources: SourceManager;
  readonly #readers: readonly PlaylistImportSource[];
  readonly #clock: Clock;

  constructor(sources: SourceManager, readers: readonly PlaylistImportSource[], clock: Clock) {
    this.#sources = sources;
    this.#readers = readers;
    this.#clock = clock;
  }

  detectSource(url: string): PlaylistSource | null {
    return this.#readerFor(url)?.source ?? null;
  }

  async importAndMatch(
    url: string,
    searchSource: SearchSourceConfig,
    { signal, onProgress }: MatchingRun,
  ): Promise<PlaylistImportResult> {
    onProgress({ current: 0, total: 0, currentItem: t.importSource.fetchingPlaylistInfo });
    const reader = this.#readerFor(url);
    if (!reader) throw new ImportException(t.importSource.unsupportedLinkFormat);
    const playlist = await wordedForPlaylist(reader.fetchPlaylist(url));

    const matchedTracks: MatchedTrack[] = [];
    for (const [index, song] of playlist.tracks.entries()) {
      if (index > 0) await this.#clock.delay(PAUSE_MS[searchSource]);
      signal.throwIfAborted();
      onProgress({ current: index + 1, total: playlist.tracks.length, currentItem: describeSong(song) });
      matchedTracks.push(await this.#match(song, searchSource));
    }
    signal.throwIfAborted();
    return { playlist, matchedTracks };
  }

  /** For matching by hand: what the services find for the words, without any score. */
  async searchForTrack(query: string, searchSource: SearchSourceConfig): Promise<readonly Track[]> {
    if (searchSource !== 'all') {
      const { tracks } = await this.#sources.searchFrom(SERVICES[searchSource], query, RESULTS_A_SONG);
      return tracks.slice(0, RESULTS_A_SONG);
    }
    const found = [...(await this.#sources.searchAll(query)).values()].flatMap(({ tracks }) => tracks);
    return found.sort((a, b) => (b.viewCount ?? 0) - (a.viewCount ?? 0)).slice(0, RESULTS_A_SONG);
  }

  #readerFor(url: string): PlaylistImportSource | undefined {
    return this.#readers.find((reader) => reader.canHandle(url));
  }

  async #match(original: ImportedTrack, searchSource: SearchSourceConfig): Promise<MatchedTrack> {
    const candidates = await this.#findCandidates(searchQuery(original), searchSource);
    const searchResults = sortByRelevance(candidates, original).slice(0, RESULTS_A_SONG);
    const [selectedTrack = null] = searchResults;
    return { original, searchResults, selectedTrack, isIncluded: true, status: selectedTrack ? 'matched' : 'noResult' };
  }

  async #findCandidates(query: string, searchSource: SearchSourceConfig): Promise<readonly Track[]> {
    if (searchSource !== 'all') {
      return this.#search(SERVICES[searchSource], query, `Track "${query}" match failed; marking as noResult`);
    }
    const found = await Promise.all([
      this.#search('youtube', query, 'YouTube search failed during import; ignoring'),
      this.#search('bilibili', query, 'Bilibili search failed during import; ignoring'),
    ]);
    return found.flat();
  }

  async #search(service: SourceId, query: string, warning: string): Promise<readonly Track[]> {
    try {
      return (await this.#sources.searchFrom(service, query, CANDIDATES_A_SERVICE)).tracks;
    } catch (error) {
      log.warning(`${warning}: ${error}`);
      return [];
    }
  }
}
