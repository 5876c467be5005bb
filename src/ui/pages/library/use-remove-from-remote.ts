import { useMemo } from 'react';
import { toastServiceProvider } from '../../../core/toasts/toast-service';
import type { Playlist } from '../../../data/models/playlist';
import type { Track } from '../../../data/models/track';
import { t } from '../../../i18n/texts';
import { isLoggedInProvider } from '../../../providers/account/accounts';
import { playlistDetailProvider } from '../../../providers/library/playlist-detail';
import { useContainer } from '../../../state/react';
import { showConfirmDestructiveDialog } from '../../widgets/dialogs/confirm-dialog';
import { useDialogs } from '../../widgets/dialogs/dialog-host';
import { remoteRemovalWarning } from './remote-removal-warning';

/** Asks for confirmation. True if any tracks were removed. */
export type RemoveFromRemote = (tracks: readonly Track[]) => Promise<boolean>;

/** Call once per list, not per row. Null for Mixes, and for playlists that weren't imported from a link. */
export function useRemoveFromRemote({ id, isImported, isMix }: Playlist): RemoveFromRemote | null {
  const container = useContainer();
  const dialogs = useDialogs();
  return useMemo(() => {
    if (!isImported || isMix) return null;
    return async (chosen) => {
      const { playlist } = container.read(playlistDetailProvider(id));
      const sourceType = playlist?.importSourceType ?? chosen[0]?.sourceType;
      const tracks = chosen.filter((track) => track.sourceType === sourceType);
      if (!playlist || !sourceType || tracks.length === 0) return false;
      if (!container.read(isLoggedInProvider(sourceType))) {
        container.read(toastServiceProvider).showInfo(t.remote.pleaseLogin);
        return false;
      }
      const step = {
        title: t.remote.confirmRemove,
        content: remoteRemovalWarning(tracks),
        confirmLabel: t.general.confirm,
      };
      if (!(await showConfirmDestructiveDialog(dialogs, step))) return false;
      const { removeFromRemote } = await import('../../widgets/remote/remove-from-remote');
      return removeFromRemote(container, playlist, tracks);
    };
  }, [id, isImported, isMix, container, dialogs]);
}
