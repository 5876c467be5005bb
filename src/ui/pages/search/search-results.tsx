import { Box } from '@mui/material';
import { useLayoutEffect, useRef } from 'react';
import { Virtuoso, type VirtuosoHandle } from 'react-virtuoso';
import { useTexts } from '../../../i18n/use-texts';
import { searchProvider } from '../../../providers/search/search';
import {
  hasMoreOnlineResults,
  hasOnlineTracks,
  hasResults,
  isFirstPageAwaited,
  type SearchState,
} from '../../../providers/search/search-state';
import { useContainer, useWatch } from '../../../state/react';
import { ErrorDisplay } from '../../widgets/feedback/error-display';
import { PagedListEnd } from '../../widgets/paging/paged-list-end';
import { useNextPage } from '../../widgets/paging/use-next-page';
import type { ResultActions } from './result-actions';
import { useResultRows } from './result-rows';

export interface SearchResultsProps {
  readonly actions: ResultActions;
  readonly onRetry: () => void;
}

/** What the library and the services have found. */
export function SearchResults({ actions, onRetry }: SearchResultsProps) {
  const t = useTexts();
  const state = useWatch(searchProvider);
  if (!state.isLoading && !hasOnlineTracks(state)) {
    if (state.error !== null) return <ErrorDisplay type="general" message={state.error} onRetry={onRetry} />;
    if (!hasResults(state)) {
      return <ErrorDisplay type="notFound" message={t.searchPage.noResults({ query: state.query })} />;
    }
  }
  return <ResultList state={state} actions={actions} />;
}

function ResultList({ state, actions }: { state: SearchState; actions: ResultActions }) {
  const search = useContainer().read(searchProvider.notifier);
  const paging = { hasMore: hasMoreOnlineResults(state), isLoading: state.isLoading, error: state.nextPageError };
  const loadMore = () => void search.loadMoreAll();
  const nextPage = useNextPage(paging, loadMore);
  const rows = useResultRows(state, actions, <PagedListEnd key="end" {...paging} onRetry={loadMore} />);
  const list = useRef<VirtuosoHandle>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another list begins at its top
  useLayoutEffect(() => list.current?.scrollTo({ top: 0 }), [isFirstPageAwaited(state), state.searchOrder]);
  return (
    <Virtuoso
      ref={list}
      // The rows are stops enough for the tab key.
      tabIndex={-1}
      {...nextPage}
      data={rows}
      computeItemKey={(index, row) => row.key ?? index}
      itemContent={(_, row) => <Box sx={{ px: 1 }}>{row}</Box>}
      defaultItemHeight={64}
      increaseViewportBy={200}
    />
  );
}
