import ExpandLessIcon from '@mui/icons-material/ExpandLess';
import ExpandMoreIcon from '@mui/icons-material/ExpandMore';
import PlayArrowIcon from '@mui/icons-material/PlayArrow';
import RemoveCircleOutlineIcon from '@mui/icons-material/RemoveCircleOutlineOutlined';
import { Box } from '@mui/material';
import { memo, type ReactNode } from 'react';
import { isSameTrack } from '../../../data/models/same-track';
import type { Track } from '../../../data/models/track';
import { useTexts } from '../../../i18n/use-texts';
import type { Texts } from '../../../i18n/zh-cn';
import { playlistDetailSelectionProvider } from '../../../providers/ui/selection';
import { contentEquals } from '../../../state/content-equals';
import { partTexts, type TrackActionCoordinator } from '../../handlers/track-action-coordinator';
import { type MultiTrackAction, multiTrackMenu } from '../../handlers/track-actions';
import { useIsPlaying } from '../../handlers/use-is-playing';
import { useRowSelection } from '../../handlers/use-row-selection';
import { PartCount } from '../../widgets/badges/part-count';
import { PartNumberBadge } from '../../widgets/badges/part-number-badge';
import { SourceBadge } from '../../widgets/badges/source-badge';
import { VipBadge } from '../../widgets/badges/vip-badge';
import { TrackThumbnail } from '../../widgets/images/track-thumbnail';
import {
  ActionMenuButton,
  type ActionMenuProps,
  ContextMenuRegion,
  type MenuAction,
} from '../../widgets/menus/action-menu';
import { ToolButton } from '../../widgets/menus/tool-button';
import type { TrackGroup } from '../../widgets/tracks/track-group';
import { TrackRow } from '../../widgets/tracks/track-row';
import type { RemoveTracks } from './use-remove-tracks';

interface SharedRowProps {
  readonly actions: TrackActionCoordinator;
  /** Null where the tracks are not the person's own choice. */
  readonly removeTracks: RemoveTracks | null;
}

interface PlaylistGroupRowProps extends SharedRowProps {
  readonly group: TrackGroup;
  readonly isExpanded: boolean;
  readonly onToggle: (groupKey: string) => void;
}

type RowAction = MultiTrackAction | 'play_first' | 'remove';

/** A song, or a video with those of its parts that are in the playlist. */
export const PlaylistGroupRow = memo(function PlaylistGroupRow({
  group,
  isExpanded,
  onToggle,
  ...shared
}: PlaylistGroupRowProps) {
  const t = useTexts();
  const { groupKey, firstTrack, hasMultipleParts, partCount, tracks } = group;
  const isPlaying = useIsPlaying((current) => tracks.some((track) => isSameTrack(current, track)));
  const { selection, select } = useRowSelection(playlistDetailSelectionProvider, tracks);
  const menu = useRowMenu(tracks, shared);
  const open = () => (hasMultipleParts ? onToggle(groupKey) : void shared.actions.handleSingle('play', firstTrack));
  return (
    <ContextMenuRegion {...menu} onLongPress={select}>
      <TrackRow
        leading={<TrackThumbnail track={firstTrack} isPlaying={isPlaying} />}
        title={hasMultipleParts ? group.title : firstTrack.title}
        badge={
          <>
            {firstTrack.isVip && <VipBadge />}
            {hasMultipleParts && <PartCount count={partCount} />}
          </>
        }
        subtitle={firstTrack.artist ?? (hasMultipleParts ? t.library.unknownUploader : t.general.unknownArtist)}
        facts={<SourceBadge sourceType={firstTrack.sourceType} />}
        durationMs={hasMultipleParts ? null : firstTrack.durationMs}
        actions={
          <>
            <ExpandColumn>
              {hasMultipleParts && (
                <ToolButton
                  label={isExpanded ? t.general.collapse : t.general.expand}
                  Icon={isExpanded ? ExpandLessIcon : ExpandMoreIcon}
                  onClick={() => onToggle(groupKey)}
                />
              )}
            </ExpandColumn>
            <ActionMenuButton {...menu} />
          </>
        }
        hidesPlayHint={hasMultipleParts}
        isPlaying={isPlaying}
        selection={selection}
        onClick={selection ? select : open}
      />
    </ContextMenuRegion>
  );
}, contentEquals);

interface PlaylistPartRowProps extends SharedRowProps {
  readonly track: Track;
}

/** One part of the video above it. */
export const PlaylistPartRow = memo(function PlaylistPartRow({ track, ...shared }: PlaylistPartRowProps) {
  const isPlaying = useIsPlaying((current) => isSameTrack(current, track));
  const { selection, select } = useRowSelection(playlistDetailSelectionProvider, [track]);
  const menu = useRowMenu([track], shared, { isPart: true });
  return (
    <ContextMenuRegion {...menu} onLongPress={select}>
      <TrackRow
        isPart
        leading={<PartNumberBadge pageNum={track.pageNum ?? 1} isPlaying={isPlaying} />}
        title={track.title}
        durationMs={track.durationMs}
        actions={
          <>
            <ExpandColumn />
            <ActionMenuButton {...menu} />
          </>
        }
        isPlaying={isPlaying}
        selection={selection}
        onClick={selection ? select : () => void shared.actions.handleSingle('play', track)}
      />
    </ContextMenuRegion>
  );
});

/** Keeps the durations in line where they stand in a column. */
function ExpandColumn({ children }: { children?: ReactNode }) {
  return <Box sx={{ width: 40, '@container (max-width: 599px)': { '&:empty': { display: 'none' } } }}>{children}</Box>;
}

/** For a video with several of its parts. */
function groupMenu(t: Texts): readonly MenuAction<RowAction>[] {
  const { playFirstPart, addAllPartsToQueue } = t.library.detail;
  return [
    { id: 'play_first', icon: PlayArrowIcon, label: playFirstPart },
    ...multiTrackMenu(t)
      .filter(({ id }) => id !== 'play_next')
      .map((action) => (action.id === 'add_to_queue' ? { ...action, label: addAllPartsToQueue } : action)),
  ];
}

function useRowMenu(
  tracks: readonly Track[],
  { actions, removeTracks }: SharedRowProps,
  { isPart = false } = {},
): ActionMenuProps<RowAction> {
  const t = useTexts();
  const n = tracks.length;
  const { removeFromPlaylist, removeAllFromPlaylist, trackRemoved, removedPartsFromPlaylist } = t.library.detail;
  return {
    actions: () => [
      ...(n > 1 ? groupMenu(t) : multiTrackMenu(t).filter(({ id }) => !isPart || id !== 'add_to_playlist')),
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
      else if (action !== 'play_first') void actions.handleMulti(action, tracks, n > 1 ? partTexts(t) : undefined);
      else if (first) void actions.handleSingle('play', first);
    },
  };
}
