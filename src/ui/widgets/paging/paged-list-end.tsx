import { Box, CircularProgress, Typography } from '@mui/material';
import { useTexts } from '../../../i18n/use-texts';
import { ErrorBar } from '../feedback/error-display';
import type { Paging } from './use-next-page';

export interface PagedListEndProps extends Paging {
  readonly onRetry: () => void;
}

/** The last row of a list that comes in pages: it turns, says why the next page failed, or that all is there. */
export function PagedListEnd({ hasMore, isLoading, error, onRetry }: PagedListEndProps) {
  const t = useTexts();
  return (
    // High enough for a message of three lines, which would else grow out of sight.
    <Box sx={{ minHeight: 104, p: 1, display: 'grid', placeContent: 'center', color: 'text.secondary' }}>
      {isLoading && <CircularProgress size={24} aria-label={t.general.loading} />}
      {!isLoading && error !== null && <ErrorBar type="general" message={error} onRetry={onRetry} />}
      {!isLoading && !hasMore && <Typography variant="caption">{t.searchPage.allLoaded}</Typography>}
    </Box>
  );
}
