import { LibraryInvalidationCoordinator } from '../../services/library/library-invalidation-coordinator';
import { provider, providerFamily } from '../../state/provider';
import { downloadedCategoriesProvider, downloadedCategoryTracksProvider } from '../download/downloaded-categories';
import { fileExistsCacheProvider } from '../download/file-exists-cache';

// Whoever shows the tracks or the cover of a playlist watches these: they are made anew when that has changed.

export const playlistTracksChangeProvider = providerFamily('playlistTracksChange', (_ref, _playlistId: number) => ({}));
export const playlistCoverChangeProvider = providerFamily('playlistCoverChange', (_ref, _playlistId: number) => ({}));
export const anyPlaylistCoverChangeProvider = provider('anyPlaylistCoverChange', () => ({}));

export const libraryInvalidationCoordinatorProvider = provider(
  'libraryInvalidationCoordinator',
  (ref) =>
    new LibraryInvalidationCoordinator({
      invalidatePlaylistDetail: (id) => ref.invalidate(playlistTracksChangeProvider(id)),
      invalidatePlaylistCover(id) {
        ref.invalidate(playlistCoverChangeProvider(id));
        ref.invalidate(anyPlaylistCoverChangeProvider);
      },
      invalidateDownloadedCategories: () => ref.invalidate(downloadedCategoriesProvider),
      invalidateDownloadedCategoryTracks: (folder) => ref.invalidate(downloadedCategoryTracksProvider(folder)),
      clearFileExistsCache: () => ref.read(fileExistsCacheProvider.notifier).clearAll(),
    }),
);
