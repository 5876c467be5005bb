import { settingsRepositoryProvider } from '../../data/repositories/settings-repository';
import { platformProvider } from '../../platform-provider';
import { runDownloadJob } from '../../services/download/download-job';
import { getDefaultBaseDir } from '../../services/download/download-paths';
import { scanFolderForTracks } from '../../services/download/folder/download-scanner';
import { futureFamily, futureProvider } from '../../state/provider';

/** The playlists' folders in the download folder, as the disk has them. */
export const downloadedCategoriesProvider = futureProvider('downloadedCategories', async (ref) => {
  const platform = ref.watch(platformProvider);
  const baseDir = await getDefaultBaseDir(ref.watch(settingsRepositoryProvider), platform);
  return runDownloadJob(platform.workers, 'scanCategories', { baseDir });
});

export const downloadedCategoryTracksProvider = futureFamily('downloadedCategoryTracks', (ref, folderPath: string) =>
  scanFolderForTracks(ref.watch(platformProvider), folderPath),
);
