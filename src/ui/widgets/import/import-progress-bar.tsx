import { Box, LinearProgress, Typography } from '@mui/material';
import { useTexts } from '../../../i18n/use-texts';
import type { ImportProgress } from '../../../services/import/links/import-progress';

export function ImportProgressBar({ current, total, currentItem }: Omit<ImportProgress, 'status'>) {
  const { processing } = useTexts().library.importPlaylist;
  return (
    <Box>
      <LinearProgress
        aria-label={processing}
        variant={total > 0 ? 'determinate' : 'indeterminate'}
        value={total > 0 ? (100 * current) / total : undefined}
      />
      <Box sx={{ display: 'flex', justifyContent: 'space-between', gap: 2, mt: 1 }}>
        <Typography variant="body2" noWrap>
          {currentItem ?? processing}
        </Typography>
        {total > 0 && (
          <Typography variant="body2" color="textSecondary" sx={{ flexShrink: 0 }}>
            {current} / {total}
          </Typography>
        )}
      </Box>
    </Box>
  );
}
