import { Box } from '@mui/material';
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { dragScroll } from '../gestures/drag-scroll';

export interface ChipStripProps {
  /** The place among the children of the one that has to be seen. */
  readonly shownIndex: number;
  readonly children: ReactNode;
}

/** Takes the rest of its row, and scrolls sideways where that is too little. */
export function ChipStrip({ shownIndex, children }: ChipStripProps) {
  const strip = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    strip.current?.children[shownIndex]?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [shownIndex]);
  return (
    <Box
      ref={strip}
      {...dragScroll}
      role="group"
      sx={{
        flex: 1,
        height: 40,
        display: 'flex',
        alignItems: 'center',
        gap: 1,
        pr: 3,
        // Clear of the fading end.
        scrollPaddingRight: 24,
        overflowX: 'auto',
        scrollbarWidth: 'none',
        maskImage: 'linear-gradient(to right, #000 calc(100% - 24px), transparent)',
      }}
    >
      {children}
    </Box>
  );
}
