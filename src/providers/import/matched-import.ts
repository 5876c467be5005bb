import { failureMessage } from '../../core/errors/user-message';
import { Logger } from '../../core/logging/logger';
import type { Track } from '../../data/models/track';
import type { ImportedPlaylist, MatchedTrack } from '../../data/sources/playlist_import/playlist-import-source';
import {
  type MatchingProgress,
  playlistImportServiceProvider,
  type SearchSourceConfig,
} from '../../services/import/matching/playlist-import-service';
import { playlistServiceProvider } from '../../services/library/playlist-service';
import { Notifier } from '../../state/notifier';
import { notifierProvider } from '../../state/provider';
import { libraryInvalidationCoordinatorProvider } from '../library/library-invalidation';

const log = new Logger('Import');

type ImportPhase = 'idle' | 'fetching' | 'matching' | 'completed' | 'error';

interface PlaylistImportState {
  readonly phase: ImportPhase;
  readonly progress: MatchingProgress | null;
  readonly playlist: ImportedPlaylist | null;
  readonly matchedTracks: readonly MatchedTrack[];
  /** Why it failed, in words for the person. */
  readonly errorMessage: string | null;
  readonly searchSource: SearchSourceConfig;
}

const initialState: PlaylistImportState = {
  phase: 'idle',
  progress: null,
  playlist: null,
  matchedTracks: [],
  errorMessage: null,
  searchSource: 'all',
};

export const playlistImportProvider = notifierProvider('playlistImport', () => new PlaylistImportNotifier());

/** What the new playlist gets. Each track remembers the song that it stands for, whose lyrics are its own. */
function selectedTracks(matchedTracks: readonly MatchedTrack[]): Track[] {
  return matchedTracks.flatMap(({ isIncluded, selectedTrack, original }) => {
    if (!isIncluded || !selectedTrack) return [];
    const track = selectedTrack.copy();
    if (original.sourceId !== null) {
      track.originalSongId = original.sourceId;
      track.originalSource = original.source.toLowerCase();
    }
    return [track];
  });
}

/** The import of a playlist whose songs are matched by search, from its link over the corrections to the library. */
class PlaylistImportNotifier extends Notifier<PlaylistImportState> {
  #run: AbortController | null = null;

  protected build(): PlaylistImportState {
    this.ref.watch(playlistImportServiceProvider);
    this.ref.onDispose(() => this.#run?.abort());
    return initialState;
  }

  /** Answers how it ended; "idle" when it was cancelled, or a newer one took its place. */
  async importAndMatch(url: string, searchSource: SearchSourceConfig): Promise<ImportPhase> {
    this.#run?.abort();
    this.#run = new AbortController();
    const { signal } = this.#run;
    this.state = { ...initialState, phase: 'fetching', searchSource };
    try {
      const result = await this.ref.read(playlistImportServiceProvider).importAndMatch(url, searchSource, {
        signal,
        onProgress: (progress) => {
          this.state = { ...this.state, progress, phase: progress.total > 0 ? 'matching' : 'fetching' };
        },
      });
      this.state = { ...this.state, ...result, phase: 'completed' };
    } catch (error) {
      if (signal.aborted) return 'idle';
      this.state = {
        ...this.state,
        phase: 'error',
        errorMessage: failureMessage(log, 'Playlist import failed', error),
      };
    }
    return this.state.phase;
  }

  /** Also forgets an import that is complete. */
  cancelImport(): void {
    this.#run?.abort();
    this.state = initialState;
  }

  toggleInclude(index: number, isIncluded: boolean): void {
    this.#edit(index, (match) => ({ ...match, isIncluded }));
  }

  selectAlternative(index: number, selectedTrack: Track): void {
    this.#edit(index, (match) => ({
      ...match,
      selectedTrack,
      status: match.status === 'matched' ? 'matched' : 'userSelected',
    }));
  }

  searchForUnmatched(query: string): Promise<readonly Track[]> {
    return this.ref.read(playlistImportServiceProvider).searchForTrack(query, this.state.searchSource);
  }

  updateWithManualMatch(index: number, selectedTrack: Track, searchResults: readonly Track[]): void {
    this.#edit(index, (match) => ({
      ...match,
      searchResults,
      selectedTrack,
      isIncluded: true,
      status: 'userSelected',
    }));
  }

  /** Stores the selected tracks as a new playlist and answers how many they are. */
  async createPlaylist(name: string): Promise<number> {
    const tracks = selectedTracks(this.state.matchedTracks);
    const result = await this.ref.read(playlistServiceProvider).createPlaylistWithTracks(name, tracks);
    this.ref.read(libraryInvalidationCoordinatorProvider).playlistMutationCompleted(result);
    return tracks.length;
  }

  #edit(index: number, change: (match: MatchedTrack) => MatchedTrack): void {
    const matchedTracks = this.state.matchedTracks.map((match, place) => (place === index ? change(match) : match));
    this.state = { ...this.state, matchedTracks };
  }
}
