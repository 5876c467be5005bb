import AddIcon from '@mui/icons-material/Add';
import CheckCircleIcon from '@mui/icons-material/CheckCircle';
import CircleOutlinedIcon from '@mui/icons-material/CircleOutlined';
import PlaylistAddIcon from '@mui/icons-material/PlaylistAdd';
import QueueMusicIcon from '@mui/icons-material/QueueMusic';
import { Box, Button, ButtonBase, Divider, Typography } from '@mui/material';
import { memo, useCallback, useEffect, useState } from 'react';
import { Logger } from '../../../core/logging/logger';
import { toastServiceProvider } from '../../../core/toasts/toast-service';
import type { Playlist } from '../../../data/models/playlist';
import type { Track } from '../../../data/models/track';
import { useTexts } from '../../../i18n/use-texts';
import type { Texts } from '../../../i18n/zh-cn';
import { libraryInvalidationCoordinatorProvider } from '../../../providers/library/library-invalidation';
import { playlistCoverMapProvider } from '../../../providers/library/playlist-covers';
import { playlistListProvider } from '../../../providers/library/playlist-list';
import { type MembershipChange, playlistServiceProvider } from '../../../services/library/playlist-service';
import { dataOf } from '../../../state/async-value';
import { useContainer, useWatch } from '../../../state/react';
import { RADIUS } from '../../theme/layout';
import { BottomSheet } from '../dialogs/bottom-sheet';
import { type Dialogs, type OpenDialog, useDialogs } from '../dialogs/dialog-host';
import { ErrorBar, ErrorDisplay } from '../feedback/error-display';
import { LoadingPlaceholder } from '../feedback/loading-placeholder';
import { moveRowFocus, rowFocus } from '../gestures/row-focus';
import { PlaylistCoverImage } from '../images/playlist-cover-image';
import { TrackThumbnail } from '../images/track-thumbnail';
import { showCreatePlaylistDialog } from './show-playlist-dialog';

const log = new Logger('AddToPlaylist');

/** Puts tracks into playlists and takes them out of others. True when the person confirmed. */
export async function showAddToPlaylistSheet(dialogs: Dialogs, tracks: readonly Track[]): Promise<boolean> {
  const isConfirmed = await dialogs.open<boolean>((dialog) => <AddToPlaylistSheet {...dialog} tracks={tracks} />);
  return isConfirmed === true;
}

function AddToPlaylistSheet({ tracks, ...dialog }: OpenDialog<boolean> & { tracks: readonly Track[] }) {
  const t = useTexts();
  const container = useContainer();
  const dialogs = useDialogs();
  const membership = useMembership(tracks);
  const [isSaving, setIsSaving] = useState(false);

  const create = async () => {
    const playlist = await showCreatePlaylistDialog(dialogs, { isNameOnly: true });
    if (playlist) membership.toggle(playlist.id);
  };
  const save = async (change: MembershipChange) => {
    const total = change.add.length + change.remove.length;
    if (total > 0) {
      setIsSaving(true);
      const changed = await container.read(playlistServiceProvider).changeMembership(tracks, change);
      container.read(libraryInvalidationCoordinatorProvider).playlistsChanged(changed);
      const toasts = container.read(toastServiceProvider);
      if (changed.length === total) toasts.showSuccess(successText(t, change));
      else toasts.showWarning(t.addToPlaylistDialog.partiallyCompleted({ success: changed.length, total }));
    }
    dialog.close(true);
  };

  const { change } = membership;
  return (
    <BottomSheet
      {...dialog}
      close={() => dialog.close(false)}
      title={t.addToPlaylistDialog.title}
      Icon={PlaylistAddIcon}
      mode="snap"
    >
      <Box onKeyDown={moveRowFocus} sx={{ minHeight: 1, display: 'flex', flexDirection: 'column' }}>
        <TracksSummary tracks={tracks} />
        <Divider />
        <Box sx={{ flex: 1, p: 1 }}>
          <CreateRow onClick={() => void create()} />
          <PlaylistChoice membership={membership} />
        </Box>
        <Box sx={{ position: 'sticky', bottom: 0, px: 2, py: 1.5, bgcolor: 'background.paper' }}>
          <Button
            fullWidth
            variant="contained"
            disabled={!change}
            loading={isSaving}
            onClick={() => change && void save(change)}
          >
            {confirmText(t, change)}
          </Button>
        </Box>
      </Box>
    </BottomSheet>
  );
}

interface Membership {
  /** Undefined until the library has been asked. */
  readonly change: MembershipChange | undefined;
  isSelected(playlistId: number): boolean;
  toggle(playlistId: number): void;
}

/** Which playlists hold all of the tracks, and what the person has changed of that. */
function useMembership(tracks: readonly Track[]): Membership {
  const container = useContainer();
  const [holding, setHolding] = useState<ReadonlySet<number>>();
  const [toggled, setToggled] = useState<ReadonlySet<number>>(new Set());
  useEffect(() => {
    const service = container.read(playlistServiceProvider);
    const tell = (error: unknown) => container.read(toastServiceProvider).showFailure(log, error);
    service.findPlaylistsHolding(tracks).then(setHolding, tell);
  }, [container, tracks]);
  const toggle = useCallback((id: number) => {
    setToggled((before) => {
      const after = new Set(before);
      if (!after.delete(id)) after.add(id);
      return after;
    });
  }, []);

  const holdsAll = (id: number) => holding?.has(id) ?? false;
  const ids = [...toggled];
  return {
    change: holding && { add: ids.filter((id) => !holdsAll(id)), remove: ids.filter(holdsAll) },
    isSelected: (id) => holdsAll(id) !== toggled.has(id),
    toggle,
  };
}

function TracksSummary({ tracks }: { tracks: readonly Track[] }) {
  const t = useTexts();
  const [first] = tracks;
  if (!first) return null;
  const isSingle = tracks.length === 1;
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 1.5, px: 2, py: 1.5 }}>
      <TrackThumbnail track={first} size={40} borderRadius={RADIUS.md} />
      <Box sx={{ minWidth: 0 }}>
        <Typography noWrap sx={{ fontWeight: 500 }}>
          {isSingle ? first.title : t.library.trackCountSongs({ n: tracks.length })}
        </Typography>
        <Typography noWrap variant="body2" color="textSecondary">
          {isSingle ? (first.artist ?? t.general.unknownArtist) : (first.parentTitle ?? first.title)}
        </Typography>
      </Box>
    </Box>
  );
}

const ROW = {
  width: 1,
  height: 56,
  px: 1,
  gap: 1.5,
  justifyContent: 'start',
  textAlign: 'left',
  borderRadius: RADIUS.lg,
  '&:hover': { bgcolor: 'action.hover' },
} as const;

const TILE = { width: 40, height: 40, flexShrink: 0, overflow: 'hidden', borderRadius: RADIUS.md } as const;

function CreateRow({ onClick }: { onClick: () => void }) {
  const t = useTexts();
  return (
    <ButtonBase {...rowFocus} onClick={onClick} sx={ROW}>
      <Box
        sx={{
          ...TILE,
          display: 'grid',
          placeContent: 'center',
          bgcolor: 'primaryContainer',
          color: 'onPrimaryContainer',
        }}
      >
        <AddIcon />
      </Box>
      <Typography sx={{ fontWeight: 500 }}>{t.addToPlaylistDialog.createNew}</Typography>
    </ButtonBase>
  );
}

/** The person's own playlists; what is imported follows its source. */
function PlaylistChoice({ membership: { isSelected, toggle } }: { membership: Membership }) {
  const t = useTexts();
  const { playlists, isLoading, error } = useWatch(playlistListProvider);
  const own = playlists.filter((playlist) => !playlist.isImported);
  const { multiSelect, selectedCount, loadFailed, noPlaylists, createHint } = t.addToPlaylistDialog;
  if (isLoading) return error ? <ErrorBar type="general" message={loadFailed({ error })} /> : <LoadingPlaceholder />;
  if (own.length === 0)
    return <ErrorDisplay type="empty" icon={QueueMusicIcon} title={noPlaylists} message={createHint} />;
  const count = own.filter(({ id }) => isSelected(id)).length;
  return (
    <>
      <Box sx={{ display: 'flex', justifyContent: 'space-between', px: 1, pt: 1.5, pb: 0.5 }}>
        <Typography variant="caption" color="textSecondary">
          {multiSelect}
        </Typography>
        <Typography variant="caption" color="primary">
          {count > 0 && selectedCount({ count })}
        </Typography>
      </Box>
      {own.map((playlist) => (
        <PlaylistRow key={playlist.id} playlist={playlist} isSelected={isSelected(playlist.id)} onToggle={toggle} />
      ))}
    </>
  );
}

interface PlaylistRowProps {
  readonly playlist: Playlist;
  readonly isSelected: boolean;
  readonly onToggle: (id: number) => void;
}

const PlaylistRow = memo(function PlaylistRow({ playlist, isSelected, onToggle }: PlaylistRowProps) {
  const t = useTexts();
  const cover = useWatch(playlistCoverMapProvider, (covers) => dataOf(covers)?.get(playlist.id));
  const Mark = isSelected ? CheckCircleIcon : CircleOutlinedIcon;
  return (
    <ButtonBase
      {...rowFocus}
      role="checkbox"
      aria-checked={isSelected}
      onClick={() => onToggle(playlist.id)}
      sx={isSelected ? { ...ROW, bgcolor: 'action.selected', '&:hover': { bgcolor: 'action.selected' } } : ROW}
    >
      <Box sx={TILE}>
        <PlaylistCoverImage localPath={cover?.localPath} networkUrl={cover?.networkUrl} variant="compact" />
      </Box>
      <Box sx={{ flex: 1, minWidth: 0 }}>
        <Typography noWrap>{playlist.name}</Typography>
        <Typography noWrap variant="body2" color="textSecondary">
          {t.library.trackCountSongs({ n: playlist.trackCount })}
        </Typography>
      </Box>
      <Mark sx={{ color: isSelected ? 'primary.main' : 'outline' }} />
    </ButtonBase>
  );
});

function confirmText(t: Texts, { add, remove }: MembershipChange = { add: [], remove: [] }): string {
  const { save, addToCount, removeFromCount, addAndRemoveCount } = t.addToPlaylistDialog;
  if (add.length > 0 && remove.length > 0) {
    return addAndRemoveCount({ addCount: add.length, removeCount: remove.length });
  }
  if (add.length > 0) return addToCount({ count: add.length });
  return remove.length > 0 ? removeFromCount({ count: remove.length }) : save;
}

function successText(t: Texts, { add, remove }: MembershipChange): string {
  const { addedAndRemoved, addedToPlaylists, removedFromPlaylists } = t.addToPlaylistDialog;
  if (add.length > 0 && remove.length > 0) {
    return addedAndRemoved({ addCount: add.length, removeCount: remove.length });
  }
  return add.length > 0 ? addedToPlaylists({ count: add.length }) : removedFromPlaylists({ count: remove.length });
}
