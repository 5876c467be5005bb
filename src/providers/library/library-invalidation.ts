import { LibraryInvalidationCoordinator } from '../../services/library/library-invalidation-coordinator';
import { provider, providerFamily } from '../../state/provider';
import { fileExistsCacheProvider } from '../download/file-exists-cache';

// These providers have no content. Others watch them, to reload when playlists or downloaded folders have changed.

export const playlistTracksChangeProvider = providerFamily('playlistTracksChange', (_ref, _playlistId: number) => ({}));
export const playlistCoverChangeProvider = providerFamily('playlistCoverChange', (_ref, _playlistId: number) => ({}));
export const anyPlaylistCoverChangeProvider = provider('anyPlaylistCoverChange', () => ({}));
export const downloadedCategoriesChangeProvider = provider('downloadedCategoriesChange', () => ({}));
export const downloadedCategoryChangeProvider = providerFamily(
  'downloadedCategoryChange',
  (_ref, _folder: string) => ({}),
);

export const libraryInvalidationCoordinatorProvider = provider(
  'libraryInvalidationCoordinator',
  (ref) =>
    new LibraryInvalidationCoordinator({
      invalidatePlaylistDetail: (id) => ref.invalidate(playlistTracksChangeProvider(id)),
      invalidatePlaylistCover(id) {
        ref.invalidate(playlistCoverChangeProvider(id));
        ref.invalidate(anyPlaylistCoverChangeProvider);
      },
      invalidateDownloadedCategories: () => ref.invalidate(downloadedCategoriesChangeProvider),
      invalidateDownloadedCategoryTracks: (folder) => ref.invalidate(downloadedCategoryChangeProvider(folder)),
      clearFileExistsCache: () => ref.read(fileExistsCacheProvider.notifier).clearAll(),
    }),
);
