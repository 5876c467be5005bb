import { Box } from '@mui/material';
import type { ReactNode } from 'react';
import { RADIUS } from '../../theme/layout';

/** The square frame of the large cover. */
export function CoverArtContainer({ children }: { children: ReactNode }) {
  return (
    <Box
      sx={{
        aspectRatio: 1,
        overflow: 'hidden',
        borderRadius: RADIUS.xl,
        bgcolor: 'surfaceContainerHighest',
        boxShadow: '0 10px 20px rgb(0 0 0 / 0.2)',
      }}
    >
      {children}
    </Box>
  );
}
