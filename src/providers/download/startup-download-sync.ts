import { Logger } from '../../core/logging/logger';
import { playlistRepositoryProvider } from '../../data/repositories/playlist-repository';
import { downloadPathManagerProvider } from '../../services/download/folder/download-path-manager';
import { downloadPathSyncServiceProvider } from '../../services/download/folder/download-path-sync-service';
import { futureProvider } from '../../state/provider';
import { libraryInvalidationCoordinatorProvider } from '../library/library-invalidation';

const log = new Logger('StartupDownloadSync');

/** Files may have come and gone while QOR was closed. */
export const startupDownloadSyncProvider = futureProvider('startupDownloadSync', async (ref) => {
  const coordinator = ref.read(libraryInvalidationCoordinatorProvider);
  const playlists = ref.read(playlistRepositoryProvider);
  const sync = ref.read(downloadPathSyncServiceProvider);
  try {
    if (!(await ref.read(downloadPathManagerProvider).hasConfiguredPath())) {
      log.info('Skipping startup download sync: download path not configured');
      return;
    }
    const { added, removed } = await sync.syncLocalFiles();
    const hasChanged = added > 0 || removed > 0;
    const affectedPlaylistIds = hasChanged ? (await playlists.getAll()).map(({ id }) => id) : [];
    if (ref.mounted) coordinator.downloadStateChanged({ affectedPlaylistIds, fileExistsChanged: hasChanged });
    log.info(`Startup download sync complete: added ${added}, removed ${removed}`);
  } catch (error) {
    log.error('Startup download sync failed', error);
  }
});
