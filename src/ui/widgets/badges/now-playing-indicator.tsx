import { Box } from '@mui/material';
import type { ReactNode } from 'react';
import { audioControllerProvider } from '../../../providers/audio/audio-controller';
import { useWatch } from '../../../state/react';
import { EqualizerBars } from './equalizer-bars';

/** Bars that swing while the music does not rest. */
export function NowPlayingIndicator({ size }: { size: number }) {
  const isPlaying = useWatch(audioControllerProvider, (state) => state.isPlaying);
  return <EqualizerBars size={size} isSwinging={isPlaying} />;
}

export interface NowPlayingCoverOverlayProps {
  /** The edge of the cover in pixels. */
  readonly size: number;
  readonly opacity?: number;
  /** Instead of the bars. */
  readonly children?: ReactNode;
}

/** Lies over the cover of what plays; the cover clips it. */
export function NowPlayingCoverOverlay({ size, opacity = 0.8, children }: NowPlayingCoverOverlayProps) {
  return (
    <Box
      sx={{ position: 'absolute', inset: 0, display: 'grid', placeContent: 'center', color: 'primary.contrastText' }}
    >
      <Box sx={{ position: 'absolute', inset: 0, bgcolor: 'primary.main', opacity }} />
      <Box sx={{ position: 'relative' }}>{children ?? <NowPlayingIndicator size={0.4 * size} />}</Box>
    </Box>
  );
}
