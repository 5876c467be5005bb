import { Box } from '@mui/material';
import { type ComponentProps, memo } from 'react';
import { VirtuosoGrid } from 'react-virtuoso';
import { toastServiceProvider } from '../../../core/toasts/toast-service';
import type { Playlist } from '../../../data/models/playlist';
import { useTexts } from '../../../i18n/use-texts';
import { isPlaylistRefreshingProvider, refreshManagerProvider } from '../../../providers/import/refresh-manager';
import { playlistCoverMapProvider } from '../../../providers/library/playlist-covers';
import { playlistListProvider } from '../../../providers/library/playlist-list';
import { dataOf } from '../../../state/async-value';
import { useContainer, useWatch } from '../../../state/react';
import {
  type PlaylistCardAction,
  type PlaylistCardActions,
  playlistCardMenu,
} from '../../handlers/playlist-card-actions';
import { usePlaylistCardActions } from '../../handlers/use-playlist-card-actions';
import { useNavigation } from '../../navigation/navigation';
import { showConfirmDestructiveDialog } from '../../widgets/dialogs/confirm-dialog';
import { useDialogs } from '../../widgets/dialogs/dialog-host';
import { PlaylistCoverImage } from '../../widgets/images/playlist-cover-image';
import { PlaylistCard } from '../../widgets/library/playlist-card';
import { showEditPlaylistDialog } from '../../widgets/library/show-playlist-dialog';
import { ContextMenuRegion } from '../../widgets/menus/action-menu';

export interface PlaylistGridProps {
  readonly playlists: readonly Playlist[];
  /** The element that scrolls, with the grid in it. */
  readonly scroller: HTMLElement;
}

export function PlaylistGrid({ playlists, scroller }: PlaylistGridProps) {
  const actions = usePlaylistCardActions();
  return (
    <VirtuosoGrid
      customScrollParent={scroller}
      data={playlists}
      computeItemKey={(_, { id }) => id}
      increaseViewportBy={500}
      itemContent={(_, playlist) => <PlaylistGridCard playlist={playlist} actions={actions} />}
      components={{ List: CardGrid }}
    />
  );
}

/** As many columns as fit, but two on the narrowest screen. */
export function CardGrid(props: ComponentProps<'div'>) {
  return (
    <Box
      {...props}
      sx={{
        display: 'grid',
        gridTemplateColumns: 'repeat(auto-fill, minmax(min(clamp(150px, 16%, 180px), calc(50% - 8px)), 1fr))',
        gap: 2,
        px: 2,
      }}
    />
  );
}

interface PlaylistGridCardProps {
  readonly playlist: Playlist;
  readonly actions: PlaylistCardActions;
}

const PlaylistGridCard = memo(function PlaylistGridCard({ playlist, actions }: PlaylistGridCardProps) {
  const t = useTexts();
  const navigation = useNavigation();
  const dialogs = useDialogs();
  const container = useContainer();
  const isRefreshing = useWatch(isPlaylistRefreshingProvider(playlist.id));

  const remove = async () => {
    const { deletePlaylist, deletePlaylistConfirm, playlistDeleted } = t.library.main;
    const isSure = await showConfirmDestructiveDialog(dialogs, {
      title: deletePlaylist,
      content: deletePlaylistConfirm({ name: playlist.name }),
      confirmLabel: t.general.delete,
    });
    if (!isSure) return;
    const toasts = container.read(toastServiceProvider);
    const list = container.read(playlistListProvider.notifier);
    if (await list.deletePlaylist(playlist.id)) toasts.showSuccess(playlistDeleted);
    else toasts.showError(list.state.error ?? t.error.unknownError);
  };
  const handle = (action: PlaylistCardAction) => {
    if (action === 'edit') void showEditPlaylistDialog(dialogs, playlist);
    else if (action === 'refresh') container.read(refreshManagerProvider.notifier).startRefresh(playlist);
    else if (action === 'delete') void remove();
    else void actions.handle(action, playlist);
  };
  return (
    <ContextMenuRegion
      title={playlist.name}
      actions={() => playlistCardMenu(t, playlist, isRefreshing)}
      onSelect={handle}
    >
      <PlaylistCard
        playlist={playlist}
        cover={<PlaylistCover playlistId={playlist.id} />}
        isLoading={isRefreshing}
        onClick={() => navigation.open(`/library/${playlist.id}`)}
      />
    </ContextMenuRegion>
  );
});

export function PlaylistCover({ playlistId }: { playlistId: number }) {
  const cover = useWatch(playlistCoverMapProvider, (covers) => dataOf(covers)?.get(playlistId));
  return <PlaylistCoverImage localPath={cover?.localPath} networkUrl={cover?.networkUrl} variant="card" />;
}
