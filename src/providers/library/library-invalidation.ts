import { LibraryInvalidationCoordinator } from '../../services/library/library-invalidation-coordinator';
import { provider } from '../../state/provider';
import { fileExistsCacheProvider } from '../download/file-exists-cache';

export const libraryInvalidationCoordinatorProvider = provider(
  'libraryInvalidationCoordinator',
  (ref) =>
    new LibraryInvalidationCoordinator({
      clearFileExistsCache: () => ref.read(fileExistsCacheProvider.notifier).clearAll(),
    }),
);
