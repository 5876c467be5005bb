import RefreshIcon from '@mui/icons-material/Refresh';
import { Box, Tab, Tabs } from '@mui/material';
import { useState } from 'react';
import { SourceIds } from '../../../data/models/source-ids';
import { useTexts } from '../../../i18n/use-texts';
import { chartOf, rankingCacheServiceProvider } from '../../../providers/charts/ranking-cache';
import { exploreSelectionProvider } from '../../../providers/ui/selection';
import { useContainer, useWatch } from '../../../state/react';
import { useTrackActions } from '../../handlers/use-track-actions';
import { PullToRefresh } from '../../widgets/gestures/pull-to-refresh';
import { useSwipe } from '../../widgets/gestures/use-swipe';
import { PageHeader } from '../../widgets/layout/page-header';
import { ToolButton } from '../../widgets/menus/tool-button';
import { SelectionModeAppBar } from '../../widgets/tracks/selection-mode-app-bar';
import { RankingList } from './ranking-list';

const sources: readonly string[] = [SourceIds.bilibili, SourceIds.youtube, SourceIds.netease];

/** The full charts, with a tab for each service. Switching tabs keeps the selected tracks. */
export function ExplorePage() {
  const t = useTexts();
  const actions = useTrackActions();
  const [sourceId, setSourceId] = useState<string>(SourceIds.bilibili);
  const swipe = useSwipe((step) => setSourceId(sources[sources.indexOf(sourceId) + step] ?? sourceId));
  const { isRefreshing, refresh } = useRefresh(sourceId);
  const isSelecting = useWatch(exploreSelectionProvider, ({ isSelectionMode }) => isSelectionMode);
  const tracks = useWatch(rankingCacheServiceProvider, (state) => chartOf(state, sourceId).tracks);
  const tabs = (
    <Tabs value={sourceId} onChange={(_, id: string) => setSourceId(id)} variant="scrollable" scrollButtons={false}>
      {sources.map((id) => (
        <Tab key={id} value={id} label={SourceIds.displayNameFor(id)} sx={{ minWidth: 0 }} />
      ))}
    </Tabs>
  );
  return (
    <Box sx={{ height: 1, display: 'flex', flexDirection: 'column' }}>
      {isSelecting ? (
        <SelectionModeAppBar
          provider={exploreSelectionProvider}
          allTracks={tracks}
          trackActions={actions}
          bottom={tabs}
        />
      ) : (
        <PageHeader
          title={t.nav.explore}
          actions={<ToolButton label={t.general.refresh} Icon={RefreshIcon} onClick={refresh} />}
        >
          {tabs}
        </PageHeader>
      )}
      <Box
        role="tabpanel"
        aria-label={SourceIds.displayNameFor(sourceId)}
        {...swipe}
        sx={{ flex: 1, minHeight: 0, containerType: 'inline-size' }}
      >
        <PullToRefresh key={sourceId} isRefreshing={isRefreshing} onRefresh={refresh}>
          {(scroller) => <RankingList sourceId={sourceId} scroller={scroller} actions={actions} onRetry={refresh} />}
        </PullToRefresh>
      </Box>
    </Box>
  );
}

function useRefresh(sourceId: string) {
  const cache = useContainer().read(rankingCacheServiceProvider.notifier);
  const [refreshing, setRefreshing] = useState<readonly string[]>([]);
  const isRefreshing = refreshing.includes(sourceId);
  const refresh = async () => {
    if (isRefreshing) return;
    setRefreshing((ids) => [...ids, sourceId]);
    await cache.refreshSource(sourceId);
    setRefreshing((ids) => ids.filter((id) => id !== sourceId));
  };
  return { isRefreshing, refresh: () => void refresh() };
}
