import { Box } from '@mui/material';
import type { ReactNode } from 'react';
import { audioControllerProvider } from '../../../providers/audio/audio-controller';
import { useWatch } from '../../../state/react';

/** Three bars in the colour of the text around them, which swing while the music does not rest. */
export function NowPlayingIndicator({ size }: { size: number }) {
  const isPlaying = useWatch(audioControllerProvider, (state) => state.isPlaying);
  return <EqualizerBars size={size} isSwinging={isPlaying} />;
}

export function EqualizerBars({ size, isSwinging }: { size: number; isSwinging: boolean }) {
  return (
    <Box
      aria-hidden
      sx={{
        width: size,
        height: size,
        display: 'flex',
        alignItems: 'center',
        justifyContent: 'center',
        gap: `${0.08 * size}px`,
        '@keyframes swing': { from: { transform: 'scaleY(0.5)' }, to: { transform: 'scaleY(0.9)' } },
      }}
    >
      {[0, 1, 2].map((bar) => (
        <Box
          key={bar}
          sx={{
            width: 0.18 * size,
            height: 0.7 * size,
            borderRadius: '2px',
            bgcolor: 'currentColor',
            animation: `swing 800ms ${bar * 320 - 1600}ms ease-in-out infinite alternate`,
            animationPlayState: isSwinging ? 'running' : 'paused',
          }}
        />
      ))}
    </Box>
  );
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
