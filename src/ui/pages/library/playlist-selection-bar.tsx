import DeleteIcon from '@mui/icons-material/DeleteOutlined';
import { Box } from '@mui/material';
import { useEffect } from 'react';
import type { Playlist } from '../../../data/models/playlist';
import type { Track } from '../../../data/models/track';
import { useTexts } from '../../../i18n/use-texts';
import { playlistDetailProvider } from '../../../providers/library/playlist-detail';
import { playlistDetailSelectionProvider } from '../../../providers/ui/selection';
import { useContainer, useWatch } from '../../../state/react';
import { useTrackActions } from '../../handlers/use-track-actions';
import { showConfirmDestructiveDialog } from '../../widgets/dialogs/confirm-dialog';
import { useDialogs } from '../../widgets/dialogs/dialog-host';
import { SelectionModeAppBar } from '../../widgets/tracks/selection-mode-app-bar';
import { useRemoveTracks } from './use-remove-tracks';

/** Lies over the bar of the page while tracks are being selected, so that nothing below it moves. */
export function PlaylistSelectionBar({ playlist }: { playlist: Playlist }) {
  const t = useTexts();
  const container = useContainer();
  const dialogs = useDialogs();
  const trackActions = useTrackActions();
  const removeTracks = useRemoveTracks(playlist.id);
  const allTracks = useWatch(playlistDetailProvider(playlist.id), ({ tracks }) => tracks);
  // Each time the playlist was read anew: rows that are only hidden come back when their removal fails.
  useEffect(() => {
    const { tracks } = container.read(playlistDetailProvider(playlist.id));
    container.read(playlistDetailSelectionProvider.notifier).keepOnly(tracks);
  }, [container, playlist]);

  const remove = async (tracks: readonly Track[]) => {
    const { confirmRemoveTitle, confirmDeleteSongs, deletedSongs, remove } = t.library.detail;
    const n = tracks.length;
    const isSure = await showConfirmDestructiveDialog(dialogs, {
      title: confirmRemoveTitle,
      content: confirmDeleteSongs({ n }),
      confirmLabel: remove,
    });
    if (isSure && (await removeTracks(tracks, deletedSongs({ n })))) {
      container.read(playlistDetailSelectionProvider.notifier).exitSelectionMode();
    }
  };
  return (
    <Box sx={{ position: 'absolute', inset: '0 0 auto', zIndex: 3 }}>
      <SelectionModeAppBar
        provider={playlistDetailSelectionProvider}
        allTracks={allTracks}
        trackActions={trackActions}
        pageActions={
          playlist.isImported || playlist.isMix
            ? []
            : [{ id: 'delete', icon: DeleteIcon, label: t.selectionMode.removeFromPlaylist, destructive: true }]
        }
        onPageAction={(_, tracks) => void remove(tracks)}
      />
    </Box>
  );
}
