import { settingsRepositoryProvider } from '../../data/repositories/settings-repository';
import { platformProvider } from '../../platform-provider';
import { getDefaultBaseDir } from '../../services/download/download-paths';
import { downloadPathManagerProvider } from '../../services/download/folder/download-path-manager';
import { futureProvider } from '../../state/provider';

/** The folder that the person chose for downloads, if any. Whoever stores another one invalidates it. */
export const downloadPathProvider = futureProvider('downloadPath', (ref) =>
  ref.watch(downloadPathManagerProvider).getCurrentDownloadPath(),
);

/** Where downloads go: the chosen folder, else QOR's own. */
export const downloadBaseDirProvider = futureProvider('downloadBaseDir', (ref) => {
  ref.watch(downloadPathProvider.future);
  return getDefaultBaseDir(ref.watch(settingsRepositoryProvider), ref.watch(platformProvider));
});
