import { Box, CircularProgress, Typography } from '@mui/material';
import { useTexts } from '../../i18n/use-texts';

/** In the middle of its box, in place of what is being loaded. */
export function LoadingPlaceholder({ message }: { message?: string }) {
  const t = useTexts();
  return (
    <Box sx={{ height: 1, p: 4, display: 'grid', gap: 2, placeContent: 'center', justifyItems: 'center' }}>
      <CircularProgress aria-label={t.general.loading} />
      {message && (
        <Typography variant="body2" color="textSecondary">
          {message}
        </Typography>
      )}
    </Box>
  );
}
