import { Logger } from '../../core/logging/logger';
import type { PlaylistMutationResult } from '../../data/repositories/playlist-mutation-result';

const log = new Logger('LibraryInvalidation');

/** The views that show what the library holds. Those that are not there need no news. */
export interface LibraryViews {
  invalidateAllPlaylists(): void;
  invalidatePlaylistDetail(playlistId: number): void;
  /** With the map of all covers. */
  invalidatePlaylistCover(playlistId: number): void;
  invalidateDownloadedCategories(): void;
  invalidateDownloadedCategoryTracks(folder: string): void;
  clearFileExistsCache(): void;
  /** Keeps the number of rows that an open playlist shows, and opens none. */
  refreshPlaylistDetailIfLoaded(playlistId: number): Promise<void>;
}

export interface PlaylistsChange {
  readonly tracksChanged?: boolean;
  readonly coverChanged?: boolean;
  /** The list of all playlists too. */
  readonly includeAll?: boolean;
}

export interface DownloadStateChange {
  readonly affectedPlaylistIds?: readonly number[];
  readonly categoryPaths?: readonly string[];
  /** Audio files that came or went. */
  readonly savePaths?: readonly string[];
  readonly fileExistsChanged?: boolean;
  readonly includeDownloadedCategories?: boolean;
}

/** Whoever changes the library tells what changed; exactly the views that show it are brought up to date. */
export class LibraryInvalidationCoordinator {
  readonly #views: Partial<LibraryViews>;

  constructor(views: Partial<LibraryViews>) {
    this.#views = views;
  }

  playlistsChanged(
    ids: readonly number[],
    { tracksChanged = true, coverChanged = true, includeAll = true }: PlaylistsChange = {},
  ): void {
    if (includeAll) this.#views.invalidateAllPlaylists?.();
    for (const id of new Set(ids)) {
      if (tracksChanged) this.#views.invalidatePlaylistDetail?.(id);
      if (coverChanged) this.#views.invalidatePlaylistCover?.(id);
    }
  }

  playlistChanged(id: number, { tracksChanged, includeAll }: Omit<PlaylistsChange, 'coverChanged'> = {}): void {
    this.playlistsChanged([id], { tracksChanged, includeAll });
  }

  playlistMutationCompleted(result: PlaylistMutationResult): void {
    const { trackListChanged, coverChanged, updatedTrackIds } = result;
    this.playlistsChanged([result.playlistId, ...result.affectedPlaylistIds], {
      tracksChanged: trackListChanged || updatedTrackIds.length > 0,
      coverChanged,
      includeAll: trackListChanged || coverChanged,
    });
  }

  downloadStateChanged({
    affectedPlaylistIds = [],
    categoryPaths = [],
    savePaths = [],
    fileExistsChanged = true,
    includeDownloadedCategories = true,
  }: DownloadStateChange): void {
    if (fileExistsChanged) this.#views.clearFileExistsCache?.();
    if (includeDownloadedCategories) this.#views.invalidateDownloadedCategories?.();
    const folders = [...categoryPaths, ...savePaths.map(categoryFolderOf)];
    for (const folder of new Set(folders)) this.#views.invalidateDownloadedCategoryTracks?.(folder);
    void this.refreshLoadedPlaylistDetails(affectedPlaylistIds, 'downloads');
    this.playlistsChanged(affectedPlaylistIds, { tracksChanged: false, includeAll: false });
  }

  /** Resolves when all open ones are up to date. Failures are logged: what was shown stays. */
  async refreshLoadedPlaylistDetails(ids: readonly number[], reason: string): Promise<void> {
    const refreshes = [...new Set(ids)].map(async (id) => {
      try {
        await this.#views.refreshPlaylistDetailIfLoaded?.(id);
      } catch (error) {
        log.error(`Failed to refresh loaded playlist detail after ${reason}: ${id}`, error);
      }
    });
    await Promise.all(refreshes);
  }
}

/** A file lies in the folder of its video, and that in the folder of its playlist. No name holds a separator. */
function categoryFolderOf(savePath: string): string {
  return savePath.replace(/(?:[\\/][^\\/]*){2}$/, '');
}
