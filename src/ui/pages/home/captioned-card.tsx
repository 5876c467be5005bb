import { Box, Card, CardActionArea, Typography } from '@mui/material';
import type { ReactNode } from 'react';
import { atMostLines } from '../../theme/layout';
import { rowFocus } from '../../widgets/gestures/row-focus';

/** In pixels. The rest of a card is a square. */
export const CAPTION_HEIGHT = 48;

export interface CaptionedCardProps {
  readonly caption: string;
  readonly onClick: () => void;
  /** Fills the square above the caption. */
  readonly children: ReactNode;
}

export function CaptionedCard({ caption, onClick, children }: CaptionedCardProps) {
  return (
    <Card>
      <CardActionArea {...rowFocus} onClick={onClick}>
        <Box sx={{ aspectRatio: 1, overflow: 'hidden' }}>{children}</Box>
        <Box sx={{ height: CAPTION_HEIGHT, px: 1, display: 'grid', alignContent: 'center' }}>
          <Typography variant="caption" sx={{ ...atMostLines(2), lineHeight: '16px' }}>
            {caption}
          </Typography>
        </Box>
      </CardActionArea>
    </Card>
  );
}
