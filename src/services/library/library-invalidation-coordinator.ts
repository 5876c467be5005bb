import type { PlaylistMutationResult } from '../../data/repositories/playlist-mutation-result';
import { playlistFolderOf } from '../../platform/download-layout';

/**
 * The views that show what the library holds. Those that are not there need no news, and neither does the list of
 * all playlists, which follows the database.
 */
export interface LibraryViews {
  /** An open playlist keeps the number of rows that it shows. */
  invalidatePlaylistDetail(playlistId: number): void;
  /** With the map of all covers. */
  invalidatePlaylistCover(playlistId: number): void;
  invalidateDownloadedCategories(): void;
  invalidateDownloadedCategoryTracks(folder: string): void;
  clearFileExistsCache(): void;
}

export interface PlaylistsChange {
  readonly tracksChanged?: boolean;
  readonly coverChanged?: boolean;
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
  readonly #views: LibraryViews;

  constructor(views: LibraryViews) {
    this.#views = views;
  }

  playlistsChanged(ids: readonly number[], { tracksChanged = true, coverChanged = true }: PlaylistsChange = {}): void {
    for (const id of new Set(ids)) {
      if (tracksChanged) this.#views.invalidatePlaylistDetail(id);
      if (coverChanged) this.#views.invalidatePlaylistCover(id);
    }
  }

  playlistMutationCompleted(result: PlaylistMutationResult): void {
    const { trackListChanged, coverChanged, updatedTrackIds } = result;
    this.playlistsChanged([result.playlistId, ...result.affectedPlaylistIds], {
      tracksChanged: trackListChanged || updatedTrackIds.length > 0,
      coverChanged,
    });
  }

  downloadStateChanged({
    affectedPlaylistIds = [],
    categoryPaths = [],
    savePaths = [],
    fileExistsChanged = true,
    includeDownloadedCategories = true,
  }: DownloadStateChange): void {
    if (fileExistsChanged) this.#views.clearFileExistsCache();
    if (includeDownloadedCategories) this.#views.invalidateDownloadedCategories();
    const folders = [...categoryPaths, ...savePaths.map(playlistFolderOf)];
    for (const folder of new Set(folders)) this.#views.invalidateDownloadedCategoryTracks(folder);
    this.playlistsChanged(affectedPlaylistIds);
  }
}
