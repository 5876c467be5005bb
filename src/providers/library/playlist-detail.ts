import { failureMessage } from '../../core/errors/user-message';
import { Logger } from '../../core/logging/logger';
import { Playlist } from '../../data/models/playlist';
import type { Track } from '../../data/models/track';
import { trackRepositoryProvider } from '../../data/repositories/track-repository';
import { sourceManagerProvider } from '../../data/sources/source-manager';
import { t } from '../../i18n/texts';
import { playlistServiceProvider } from '../../services/library/playlist-service';
import { Notifier } from '../../state/notifier';
import { futureFamily, notifierFamily } from '../../state/provider';
import { connectivityProvider } from '../system/connectivity';
import { libraryInvalidationCoordinatorProvider, playlistTracksChangeProvider } from './library-invalidation';

const log = new Logger('Playlist');

const PAGE_SIZE = 100;

export interface PlaylistDetailState {
  /** Without the tracks that are being removed. */
  readonly playlist: Playlist | null;
  /** Those that are loaded; of a Mix, what the service gave. */
  readonly tracks: readonly Track[];
  /** Where in the playlist loading goes on; null when everything is there. */
  readonly nextOffset: number | null;
  readonly isLoading: boolean;
  readonly isLoadingMore: boolean;
  /** Why the latest wish failed, in words for the person. */
  readonly error: string | null;
}

const initialState: PlaylistDetailState = {
  playlist: null,
  tracks: [],
  nextOffset: null,
  isLoading: true,
  isLoadingMore: false,
  error: null,
};

export const playlistDetailProvider = notifierFamily(
  'playlistDetail',
  (playlistId: number) => new PlaylistDetailNotifier(playlistId),
);

/** The tracks that are still to be loaded. */
export function unloadedTrackIds({ playlist, nextOffset }: PlaylistDetailState): readonly number[] {
  return nextOffset === null ? [] : (playlist?.trackIds.slice(nextOffset) ?? []);
}

/** Of the whole playlist, also while only its first tracks are loaded. */
export const playlistDurationMsProvider = futureFamily('playlistDurationMs', (ref, playlistId: number) => {
  const playlist = ref.watch(playlistDetailProvider(playlistId), (state) => state.playlist);
  return ref.watch(trackRepositoryProvider).totalDurationMs(playlist?.trackIds ?? []);
});

/** One playlist, whose tracks are loaded a page at a time. */
class PlaylistDetailNotifier extends Notifier<PlaylistDetailState> {
  readonly #playlistId: number;
  #latestLoad = 0;

  constructor(playlistId: number) {
    super();
    this.#playlistId = playlistId;
  }

  protected build(): PlaylistDetailState {
    this.ref.watch(playlistServiceProvider);
    this.ref.listen(playlistTracksChangeProvider(this.#playlistId), () => void this.refreshTracks());
    queueMicrotask(() => void this.loadPlaylist());
    return initialState;
  }

  /** Reads the playlist with as many tracks as are shown, which stay until the new ones are there. */
  loadPlaylist(): Promise<void> {
    return this.#load(null);
  }

  /** Follows a change of the library. That holds no tracks of a Mix, so those that are shown stay. */
  async refreshTracks(): Promise<void> {
    const { playlist, tracks } = this.state;
    await this.#load(playlist?.isMix && tracks.length > 0 ? tracks : null);
  }

  async loadMore(): Promise<void> {
    const { nextOffset, isLoading, isLoadingMore } = this.state;
    if (nextOffset === null || isLoading || isLoadingMore) return;
    const isLatest = this.#beginLoad();
    this.state = { ...this.state, isLoadingMore: true, error: null };
    try {
      const range = { offset: nextOffset, limit: PAGE_SIZE };
      const found = await this.#service.getPlaylistWithTracks(this.#playlistId, range);
      if (!isLatest()) return;
      const tracks = [...this.state.tracks, ...(found?.tracks ?? [])];
      this.state = { ...this.state, tracks, nextOffset: found?.nextOffset ?? null, isLoadingMore: false };
    } catch (error) {
      if (isLatest()) this.#fail('loadMore failed', error);
    }
  }

  /** They leave the list at once, and come back when that fails. False then, with the reason in `error`. */
  async removeTracks(trackIds: readonly number[]): Promise<boolean> {
    if (trackIds.length === 0) return true;
    this.#hide(new Set(trackIds));
    try {
      const result = await this.#service.removeTracksFromPlaylist(this.#playlistId, trackIds);
      this.ref.read(libraryInvalidationCoordinatorProvider).playlistMutationCompleted(result);
      // Else the change brings the new list.
      if (!result.trackListChanged) await this.refreshTracks();
      return true;
    } catch (error) {
      await this.loadPlaylist();
      this.#fail('removeTracks failed', error);
      return false;
    }
  }

  get #service() {
    return this.ref.read(playlistServiceProvider);
  }

  async #load(mixTracks: readonly Track[] | null): Promise<void> {
    const isLatest = this.#beginLoad();
    const { nextOffset, playlist } = this.state;
    this.state = { ...this.state, isLoading: true, isLoadingMore: false, error: null };
    try {
      const limit = Math.max(nextOffset ?? playlist?.trackCount ?? 0, PAGE_SIZE);
      const found = await this.#service.getPlaylistWithTracks(this.#playlistId, { limit });
      if (!isLatest()) return;
      if (!found) {
        this.state = { ...initialState, isLoading: false, error: t.importSource.playlistNotFound };
      } else if (mixTracks) {
        this.state = { ...initialState, playlist: found.playlist, tracks: mixTracks, isLoading: false };
      } else if (found.playlist.isMix) {
        await this.#loadMix(found.playlist, isLatest);
      } else {
        const { playlist, nextOffset } = found;
        const tracks = keepUnchanged(this.state.tracks, found.tracks);
        this.state = { ...initialState, playlist, tracks, nextOffset, isLoading: false };
      }
    } catch (error) {
      if (isLatest()) this.#fail('loadPlaylist failed', error);
    }
  }

  /** What an older load still brings is dropped. */
  #beginLoad(): () => boolean {
    this.#latestLoad += 1;
    const load = this.#latestLoad;
    return () => load === this.#latestLoad;
  }

  /** Until the list is read anew. Nothing more is loaded meanwhile, for the stored places are still the old ones. */
  #hide(trackIds: ReadonlySet<number>): void {
    const { playlist, tracks, nextOffset } = this.state;
    if (!playlist) return;
    const isKept = (id: number) => !trackIds.has(id);
    this.state = {
      ...this.state,
      playlist: new Playlist({ ...playlist, trackIds: playlist.trackIds.filter(isKept) }),
      tracks: tracks.filter(({ id }) => isKept(id)),
      nextOffset: nextOffset === null ? null : playlist.trackIds.slice(0, nextOffset).filter(isKept).length,
      isLoading: true,
    };
  }

  /** A Mix is not stored: YouTube makes it anew each time. */
  async #loadMix(playlist: Playlist, isLatest: () => boolean): Promise<void> {
    this.state = { ...initialState, playlist };
    const show = (change: Partial<PlaylistDetailState>) => {
      if (isLatest()) this.state = { ...this.state, ...change, isLoading: false };
    };
    const { mixPlaylistId, mixSeedVideoId } = playlist;
    if (mixPlaylistId === null || mixSeedVideoId === null) return show({ error: t.importSource.mixMissingInfo });
    try {
      const source = this.ref.read(sourceManagerProvider).dynamicPlaylistSource;
      const mix = await source?.fetchMixTracks({ playlistId: mixPlaylistId, currentVideoId: mixSeedVideoId });
      show({ tracks: mix?.tracks ?? [] });
    } catch (error) {
      show({ error: `${t.importSource.mixLoadFailed}: ${failureMessage(log, 'loadMixTracks failed', error)}` });
      const { ref } = this;
      if (!ref.mounted) return;
      const tryAgain = () => void (isLatest() && this.loadPlaylist());
      ref.onDispose(ref.read(connectivityProvider.notifier).onReturn(tryAgain));
    }
  }

  #fail(action: string, error: unknown): void {
    this.state = { ...this.state, isLoading: false, isLoadingMore: false, error: failureMessage(log, action, error) };
  }
}

/** A track that was not stored anew stays the same object, so that only the others are drawn again. */
function keepUnchanged(before: readonly Track[], now: readonly Track[]): readonly Track[] {
  const known = new Map(before.map((track) => [track.id, track]));
  return now.map((track) => {
    const same = known.get(track.id);
    return same && same.updatedAt?.getTime() === track.updatedAt?.getTime() ? same : track;
  });
}
