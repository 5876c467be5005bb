import { Box, Fade } from '@mui/material';
import type { ReactNode } from 'react';
import { TransitionGroup } from 'react-transition-group';

/** Fades to the new content when `shown` changes. Fills the nearest positioned ancestor. */
export function CrossFade({ shown, children }: { shown: string; children: ReactNode }) {
  return (
    <TransitionGroup component={null}>
      <Fade key={shown} appear={false} timeout={300}>
        <Box sx={{ position: 'absolute', inset: 0 }}>{children}</Box>
      </Fade>
    </TransitionGroup>
  );
}
