import { Box, CircularProgress, Typography } from '@mui/material';
import { type ReactElement, useMemo, useRef } from 'react';
import { Virtuoso } from 'react-virtuoso';
import type { Track } from '../../../data/models/track';
import { useTexts } from '../../../i18n/use-texts';
import { searchProvider } from '../../../providers/search/search';
import {
  hasMoreOnlineResults,
  hasOnlineTracks,
  hasResults,
  mixedOnlineTracks,
} from '../../../providers/search/search-state';
import { videoPartsProvider } from '../../../providers/search/video-parts';
import { useContainer, useWatch } from '../../../state/react';
import { ErrorDisplay } from '../../widgets/error-display';
import { groupTracks } from '../../widgets/track-group';
import { LocalGroupRow, LocalPartRow } from './local-rows';
import { OnlineResultRow, VideoPartRow } from './online-rows';
import type { ResultActions } from './result-actions';
import { ResultPlaceholder } from './result-placeholder';

export interface SearchResultsProps {
  readonly actions: ResultActions;
  readonly onRetry: () => void;
}

/** What the library and the services have found. */
export function SearchResults({ actions, onRetry }: SearchResultsProps) {
  const t = useTexts();
  const state = useWatch(searchProvider);
  if (state.isLoading && !hasOnlineTracks(state)) return <LoadingResults />;
  if (state.error !== null && !hasOnlineTracks(state)) {
    return <ErrorDisplay type="general" message={state.error} onRetry={onRetry} />;
  }
  if (!hasResults(state)) {
    return <ErrorDisplay type="notFound" message={t.searchPage.noResults({ query: state.query })} />;
  }
  return <ResultList actions={actions} />;
}

function LoadingResults() {
  return (
    <Box aria-busy sx={{ height: 1, overflow: 'hidden', px: 1, pt: 5 }}>
      {Array.from({ length: 20 }, (_, index) => index).map((index) => (
        <ResultPlaceholder key={index} />
      ))}
    </Box>
  );
}

function ResultList({ actions }: { actions: ResultActions }) {
  const t = useTexts();
  const container = useContainer();
  const state = useWatch(searchProvider);
  const { parts, expanded } = useWatch(videoPartsProvider);
  const groups = useMemo(() => groupTracks(state.localResults), [state.localResults]);
  const online = useMemo(() => mixedOnlineTracks(state), [state]);

  const rows: ReactElement[] = [];
  if (groups.length > 0) {
    const count = state.localResults.length;
    rows.push(<SectionHeader key="local" text={t.searchPage.section.inPlaylist({ count })} />);
    for (const group of groups) {
      rows.push(<LocalGroupRow key={`local-group-${group.groupKey}`} group={group} actions={actions.tracks} />);
      if (!group.hasMultipleParts || !expanded.has(group.groupKey)) continue;
      for (const track of group.tracks) {
        rows.push(<LocalPartRow key={`local-${rowKey(track)}`} track={track} actions={actions.tracks} />);
      }
    }
  }
  if (online.length > 0) {
    const count = online.filter((track) => track !== null).length;
    rows.push(<SectionHeader key="online" text={t.searchPage.section.onlineResults({ count })} />);
    for (const [index, track] of online.entries()) {
      if (!track) {
        rows.push(<ResultPlaceholder key={`awaited-${index}`} />);
        continue;
      }
      rows.push(<OnlineResultRow key={rowKey(track)} track={track} actions={actions} />);
      const pages = parts.get(track.sourceId) ?? [];
      if (pages.length < 2 || !expanded.has(track.sourceId)) continue;
      for (const page of pages) {
        rows.push(
          <VideoPartRow key={`page-${track.groupKey}:${page.page}`} video={track} part={page} actions={actions} />,
        );
      }
    }
  }

  const loadMore = () => void container.read(searchProvider.notifier).loadMoreAll();
  const scroll = useRef({ isRunning: false, isNearEnd: false }).current;
  return (
    <Virtuoso
      data={rows}
      computeItemKey={(_, row) => row.key ?? ''}
      itemContent={(_, row) => <Box sx={{ px: 1 }}>{row}</Box>}
      components={{ Footer: ListEnd }}
      increaseViewportBy={200}
      atBottomThreshold={200}
      atBottomStateChange={(isNearEnd) => {
        scroll.isNearEnd = isNearEnd;
      }}
      isScrolling={(isRunning) => {
        scroll.isRunning = isRunning;
        if (!isRunning && scroll.isNearEnd) loadMore();
      }}
      // A window that shows the whole list has nothing to scroll.
      endReached={() => {
        if (!scroll.isRunning) loadMore();
      }}
    />
  );
}

/** Tells rows apart: by service, video and part. */
function rowKey(track: Track): string {
  return `${track.groupKey}:${track.pageNum ?? 1}`;
}

function SectionHeader({ text }: { text: string }) {
  return (
    <Typography variant="subtitle2" component="h2" sx={{ px: 1, pt: 1.5, pb: 0.5 }}>
      {text}
    </Typography>
  );
}

function ListEnd() {
  const t = useTexts();
  const end = useWatch(searchProvider, (state) =>
    state.isLoading ? 'loading' : hasMoreOnlineResults(state) ? 'more' : 'all',
  );
  return (
    <Box sx={{ height: 64, display: 'grid', placeContent: 'center', color: 'outline' }}>
      {end === 'loading' && <CircularProgress size={24} />}
      {end === 'all' && <Typography variant="caption">{t.searchPage.allLoaded}</Typography>}
    </Box>
  );
}
