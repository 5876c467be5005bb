import { Box } from '@mui/material';
import { Children, type ReactNode } from 'react';

export interface HorizontalScrollSectionProps {
  readonly itemWidth: number;
  readonly children: ReactNode;
}

/** A row of cards that scrolls sideways. */
export function HorizontalScrollSection({ itemWidth, children }: HorizontalScrollSectionProps) {
  if (Children.count(children) === 0) return null;
  return (
    <Box sx={{ display: 'flex', gap: 1.5, px: 2, overflowX: 'auto', scrollbarWidth: 'none' }}>
      {Children.map(children, (child) => (
        <Box sx={{ width: itemWidth, flexShrink: 0 }}>{child}</Box>
      ))}
    </Box>
  );
}
