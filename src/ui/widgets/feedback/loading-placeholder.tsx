import { Box, CircularProgress, Typography } from '@mui/material';
import { useTexts } from '../../../i18n/use-texts';

/** In the middle of its box, in place of what is being loaded. Appears after a moment: most things are there sooner. */
export function LoadingPlaceholder({ message }: { message?: string }) {
  const t = useTexts();
  return (
    <Box
      sx={{
        height: 1,
        p: 4,
        display: 'grid',
        gap: 2,
        placeContent: 'center',
        justifyItems: 'center',
        animation: 'appear 200ms 300ms both',
        '@keyframes appear': { from: { opacity: 0 } },
      }}
    >
      <CircularProgress aria-label={t.general.loading} />
      {message && (
        <Typography variant="body2" color="textSecondary">
          {message}
        </Typography>
      )}
    </Box>
  );
}
