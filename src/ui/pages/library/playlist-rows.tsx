import DownloadIcon from '@mui/icons-material/Download';
import PlayArrowIcon from '@mui/icons-material/PlayArrow';
import RemoveCircleOutlineIcon from '@mui/icons-material/RemoveCircleOutlineOutlined';
import { memo } from 'react';
import type { Track } from '../../../data/models/track';
import { useTexts } from '../../../i18n/use-texts';
import type { Texts } from '../../../i18n/zh-cn';
import { playlistDetailSelectionProvider } from '../../../providers/ui/selection';
import { contentEquals } from '../../../state/content-equals';
import { partTexts, type TrackActionCoordinator } from '../../handlers/track-action-coordinator';
import { isMultiTrackAction, multiTrackMenu, type TrackAction, trackMenu } from '../../handlers/track-actions';
import { useRowSelection } from '../../handlers/use-row-selection';
import { type ActionMenuProps, ContextMenuRegion, type MenuAction } from '../../widgets/menus/action-menu';
import { GroupRow, PartRow } from '../../widgets/tracks/group-rows';
import type { TrackGroup } from '../../widgets/tracks/track-group';
import { useIsDownloaded } from './downloading/download-marks';
import type { PlaylistDownloads } from './downloading/playlist-downloads';
import { type RemoveFromRemote, removeFromRemoteAction } from './use-remove-from-remote';
import type { RemoveTracks } from './use-remove-tracks';

interface SharedRowProps {
  readonly actions: TrackActionCoordinator;
  /** Null where the tracks are not the person's own choice. */
  readonly removeTracks: RemoveTracks | null;
  /** Null where no service keeps the playlist. */
  readonly removeFromRemote: RemoveFromRemote | null;
  /** Null for a Mix, whose tracks are not kept. */
  readonly downloads: PlaylistDownloads | null;
}

interface PlaylistGroupRowProps extends SharedRowProps {
  readonly group: TrackGroup;
  readonly isExpanded: boolean;
  readonly onToggle: (groupKey: string) => void;
}

type RowAction = TrackAction | 'download' | 'remove' | 'remove_from_remote';

/** A song, or a video with those of its parts that are in the playlist. */
export const PlaylistGroupRow = memo(function PlaylistGroupRow({
  group,
  isExpanded,
  onToggle,
  ...shared
}: PlaylistGroupRowProps) {
  const { selection, select } = useRowSelection(playlistDetailSelectionProvider, group.tracks);
  const menu = useRowMenu(group.tracks, shared);
  const isDownloaded = useIsDownloaded(group.tracks, shared.downloads);
  return (
    <ContextMenuRegion {...menu} onLongPress={select}>
      <GroupRow
        group={group}
        isExpanded={isExpanded}
        onToggle={onToggle}
        menu={menu}
        isDownloaded={isDownloaded}
        selecting={selection && { selection, select }}
        onPlay={(track) => void shared.actions.handleSingle('play', track)}
      />
    </ContextMenuRegion>
  );
}, contentEquals);

interface PlaylistPartRowProps extends SharedRowProps {
  readonly track: Track;
}

/** One part of the video above it. */
export const PlaylistPartRow = memo(function PlaylistPartRow({ track, ...shared }: PlaylistPartRowProps) {
  const { selection, select } = useRowSelection(playlistDetailSelectionProvider, [track]);
  const menu = useRowMenu([track], shared, { isPart: true });
  const isDownloaded = useIsDownloaded([track], shared.downloads);
  return (
    <ContextMenuRegion {...menu} onLongPress={select}>
      <PartRow
        track={track}
        menu={menu}
        isDownloaded={isDownloaded}
        selecting={selection && { selection, select }}
        onPlay={() => void shared.actions.handleSingle('play', track)}
      />
    </ContextMenuRegion>
  );
});

/** For a video with several of its parts. */
function groupMenu(t: Texts): readonly MenuAction<RowAction>[] {
  const { playFirstPart, addAllPartsToQueue } = t.library.detail;
  return [
    { id: 'play', icon: PlayArrowIcon, label: playFirstPart },
    ...multiTrackMenu(t)
      .filter(({ id }) => id !== 'play_next')
      .map((action) => (action.id === 'add_to_queue' ? { ...action, label: addAllPartsToQueue } : action)),
  ];
}

function useRowMenu(
  tracks: readonly Track[],
  { actions, removeTracks, removeFromRemote, downloads }: SharedRowProps,
  { isPart = false } = {},
): ActionMenuProps<RowAction> {
  const t = useTexts();
  const n = tracks.length;
  const { removeFromPlaylist, removeAllFromPlaylist, trackRemoved, removedPartsFromPlaylist } = t.library.detail;
  const { download, downloadAllParts } = t.library.detail;
  return {
    actions: () => [
      ...(n > 1
        ? groupMenu(t)
        : trackMenu(t).filter(({ id }) => id !== 'play' && (!isPart || id !== 'add_to_playlist'))),
      ...(downloads
        ? [{ id: 'download' as const, icon: DownloadIcon, label: n > 1 ? downloadAllParts : download }]
        : []),
      ...(removeFromRemote ? [{ ...removeFromRemoteAction(t), startsGroup: true }] : []),
      ...(removeTracks
        ? [
            {
              id: 'remove' as const,
              icon: RemoveCircleOutlineIcon,
              label: n > 1 ? removeAllFromPlaylist : removeFromPlaylist,
              destructive: true,
              startsGroup: true,
            },
          ]
        : []),
    ],
    onSelect(action) {
      const [first] = tracks;
      if (action === 'remove') void removeTracks?.(tracks, n > 1 ? removedPartsFromPlaylist({ n }) : trackRemoved);
      else if (action === 'remove_from_remote') void removeFromRemote?.(tracks);
      else if (action === 'download') void downloads?.download(tracks, n > 1 ? 'groupParts' : 'oneTrack');
      else if (isMultiTrackAction(action)) void actions.handleMulti(action, tracks, n > 1 ? partTexts(t) : undefined);
      else if (first) void actions.handleSingle(action, first);
    },
  };
}
