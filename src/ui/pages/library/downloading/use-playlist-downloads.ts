import { useMemo } from 'react';
import { toastServiceProvider } from '../../../../core/toasts/toast-service';
import type { Playlist } from '../../../../data/models/playlist';
import { downloadServiceProvider } from '../../../../providers/download/download-service';
import { playlistDetailProvider } from '../../../../providers/library/playlist-detail';
import { downloadPathManagerProvider } from '../../../../services/download/folder/download-path-manager';
import { useContainer } from '../../../../state/react';
import { useIsMounted } from '../../../handlers/use-is-mounted';
import { useNavigation } from '../../../navigation/navigation';
import { showConfirmDialog } from '../../../widgets/dialogs/confirm-dialog';
import { useDialogs } from '../../../widgets/dialogs/dialog-host';
import { showDownloadPathSetupDialog } from '../../../widgets/download-folder/download-path-setup-dialog';
import { PlaylistDownloads } from './playlist-downloads';

/**
 * Call this once per list, not per row, because rows unmount when scrolled out of view. Null for a Mix, whose tracks
 * aren't stored.
 */
export function usePlaylistDownloads({ id, isMix }: Playlist): PlaylistDownloads | null {
  const container = useContainer();
  const dialogs = useDialogs();
  const navigation = useNavigation();
  const isMounted = useIsMounted();
  return useMemo(() => {
    if (isMix) return null;
    return new PlaylistDownloads({
      playlist: () => container.read(playlistDetailProvider(id)).playlist,
      service: () => container.read(downloadServiceProvider),
      toasts: container.read(toastServiceProvider),
      confirm: async (step) => isMounted() && showConfirmDialog(dialogs, step),
      ensureFolder: async () =>
        (await container.read(downloadPathManagerProvider).hasConfiguredPath()) ||
        (isMounted() && showDownloadPathSetupDialog(dialogs)),
      openManager: () => navigation.open('/settings/download-manager'),
      isMounted,
    });
  }, [id, isMix, container, dialogs, navigation, isMounted]);
}
