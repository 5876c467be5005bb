import MusicNoteIcon from '@mui/icons-material/MusicNote';
import { Box, CircularProgress } from '@mui/material';
import { useCallback, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { Virtuoso } from 'react-virtuoso';
import type { Playlist } from '../../../data/models/playlist';
import type { Track } from '../../../data/models/track';
import { useTexts } from '../../../i18n/use-texts';
import { playlistDetailProvider } from '../../../providers/library/playlist-detail';
import { useContainer, useWatch } from '../../../state/react';
import { useTrackActions } from '../../handlers/use-track-actions';
import { ErrorBar, ErrorDisplay } from '../../widgets/feedback/error-display';
import { LoadingPlaceholder } from '../../widgets/feedback/loading-placeholder';
import { groupTracks, type TrackGroup } from '../../widgets/tracks/track-group';
import { PlaylistGroupRow, PlaylistPartRow } from './playlist-rows';
import { useRemoveTracks } from './use-remove-tracks';

/** Rows before the end of what is loaded, from which on more is asked for. */
const ROWS_AHEAD = 50;

type Row = { readonly key: string } & ({ readonly group: TrackGroup } | { readonly part: Track });

export interface PlaylistTrackListProps {
  readonly playlist: Playlist;
  /** The element that scrolls, with the list in it. */
  readonly scroller: HTMLElement;
}

/** The tracks, of which the parts of one video stand together. */
export function PlaylistTrackList({ playlist, scroller }: PlaylistTrackListProps) {
  const container = useContainer();
  const detail = playlistDetailProvider(playlist.id);
  const tracks = useWatch(detail, (state) => state.tracks);
  const actions = useTrackActions();
  const removeTracks = useRemoveTracks(playlist.id);
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set());
  const toggle = useCallback((groupKey: string) => {
    setExpanded((before) => {
      const after = new Set(before);
      if (!after.delete(groupKey)) after.add(groupKey);
      return after;
    });
  }, []);
  const groups = useMemo(() => groupTracks(tracks), [tracks]);
  const rows = useMemo(() => rowsOf(groups, expanded), [groups, expanded]);

  const lastShown = useRef(0);
  const loadAhead = useEffectEvent(() => {
    if (lastShown.current >= rows.length - ROWS_AHEAD) void container.read(detail.notifier).loadMore();
  });
  // What has come may still not reach far enough. A failure is left to the person, or to the next scroll.
  // biome-ignore lint/correctness/useExhaustiveDependencies: asks again for each page that came
  useEffect(() => loadAhead(), [tracks]);

  if (tracks.length === 0) return <NoTracks playlist={playlist} />;
  const shared = { actions, removeTracks: playlist.isImported || playlist.isMix ? null : removeTracks };
  return (
    <Virtuoso
      customScrollParent={scroller}
      data={rows}
      computeItemKey={(_, { key }) => key}
      defaultItemHeight={64}
      increaseViewportBy={400}
      rangeChanged={({ endIndex }) => {
        lastShown.current = endIndex;
        loadAhead();
      }}
      itemContent={(_, row) => (
        <Box sx={{ px: 1 }}>
          {'group' in row ? (
            <PlaylistGroupRow group={row.group} isExpanded={expanded.has(row.key)} onToggle={toggle} {...shared} />
          ) : (
            <PlaylistPartRow track={row.part} {...shared} />
          )}
        </Box>
      )}
      components={{ Footer: ListEnd }}
      context={{ playlistId: playlist.id }}
    />
  );
}

/** Fills what the header leaves of the page. */
function NoTracks({ playlist }: { playlist: Playlist }) {
  const t = useTexts();
  const container = useContainer();
  const detail = playlistDetailProvider(playlist.id);
  const error = useWatch(detail, (state) => state.error);
  // The tracks of other playlists come together with the playlist.
  const isAwaited = useWatch(detail, ({ isLoading }) => isLoading && playlist.isMix);
  const { noTracks, noTracksHint } = t.library.detail;
  const retry = () => void container.read(detail.notifier).loadPlaylist();
  return (
    <Box sx={{ flex: 1, display: 'grid' }}>
      {isAwaited && <LoadingPlaceholder />}
      {error && <ErrorDisplay type="general" message={error} onRetry={retry} />}
      {!isAwaited && !error && (
        <ErrorDisplay type="empty" icon={MusicNoteIcon} title={noTracks} message={noTracksHint} />
      )}
    </Box>
  );
}

function rowsOf(groups: readonly TrackGroup[], expanded: ReadonlySet<string>): Row[] {
  return groups.flatMap((group): Row[] => {
    const { groupKey: key, hasMultipleParts, tracks } = group;
    if (!hasMultipleParts || !expanded.has(key)) return [{ key, group }];
    return [{ key, group }, ...tracks.map((part) => ({ key: part.uniqueKey, part }))];
  });
}

/** Turns while more is loaded, and says when that failed. */
function ListEnd({ context: { playlistId } }: { context: { playlistId: number } }) {
  const container = useContainer();
  const detail = playlistDetailProvider(playlistId);
  const { hasMore, error } = useWatch(detail, (state) => ({ hasMore: state.nextOffset !== null, error: state.error }));
  return (
    <Box sx={{ height: 80, px: 2, display: 'grid', alignContent: 'center', justifyItems: 'center' }}>
      {hasMore && error && (
        <ErrorBar type="general" message={error} onRetry={() => void container.read(detail.notifier).loadMore()} />
      )}
      {hasMore && !error && <CircularProgress size={24} />}
    </Box>
  );
}
