import { Box, ButtonBase, Typography } from '@mui/material';
import { formatDuration } from '../../../core/formatting/duration';
import { useTexts } from '../../../i18n/use-texts';
import { audioControllerProvider } from '../../../providers/audio/audio-controller';
import { currentTrackProvider } from '../../../providers/audio/player-selectors';
import { expectedDurationMs } from '../../../services/audio/player-state';
import { useWatch } from '../../../state/react';
import { useNavigation } from '../../navigation/navigation';
import { RADIUS, WINDOW_CLASS_MIN_WIDTH } from '../../theme/layout';
import { TrackThumbnail } from '../images/track-thumbnail';
import { MiniPlayerPlayPauseButton } from './play-pause-button';
import { SeekBar } from './seek-bar';
import { TransportControls } from './transport-controls';
import { usePlayPause } from './use-play-pause';
import { useSeeking } from './use-seeking';
import { useSpacePauses } from './use-space-pauses';

const WIDE = `@media (min-width: ${WINDOW_CLASS_MIN_WIDTH.expanded}px)`;

/** What plays, in a bar below every page. Takes no room while nothing does. */
export function MiniPlayer() {
  const hasTrack = useWatch(currentTrackProvider, (track) => track !== null);
  return hasTrack && <PlayerBar />;
}

function PlayerBar() {
  const t = useTexts();
  useSpacePauses();
  return (
    <Box
      component="section"
      aria-label={t.trackDetail.nowPlaying}
      className="player-bar"
      sx={{
        position: 'relative',
        flexShrink: 0,
        height: 64,
        px: 0.5,
        display: 'grid',
        gridTemplateColumns: 'minmax(0, 1fr) auto',
        alignItems: 'center',
        bgcolor: 'surfaceContainerHigh',
        [WIDE]: { gridTemplateColumns: 'minmax(0, 1fr) auto minmax(0, 1fr)', px: 1 },
      }}
    >
      <PlayingTrack />
      <Box
        sx={{
          position: 'relative',
          display: 'flex',
          alignItems: 'center',
          [WIDE]: { gap: 1 },
        }}
      >
        <TransportControls modeIconSize={20} skipIconSize={24}>
          <PlayPause />
        </TransportControls>
      </Box>
      <Times />
      <SeekStrip />
    </Box>
  );
}

/** The whole bar answers where no control lies over it. */
function PlayingTrack() {
  const t = useTexts();
  const navigation = useNavigation();
  const track = useWatch(currentTrackProvider);
  if (!track) return null;
  return (
    <ButtonBase
      onClick={() => navigation.open('/player')}
      sx={{
        position: 'static',
        minWidth: 0,
        gap: 1,
        justifyContent: 'start',
        textAlign: 'left',
        '&::after': { content: '""', position: 'absolute', inset: 0 },
      }}
    >
      <Box role="img" aria-label={t.player.openPlayer}>
        <TrackThumbnail track={track} borderRadius={RADIUS.md} />
      </Box>
      <Box sx={{ minWidth: 0 }}>
        <Typography variant="subtitle2" component="div" noWrap>
          {track.title}
        </Typography>
        {track.artist && (
          <Typography variant="caption" component="div" color="textSecondary" noWrap>
            {track.artist}
          </Typography>
        )}
      </Box>
    </ButtonBase>
  );
}

/** By itself, so that no other button is drawn with it. */
function PlayPause() {
  return <MiniPlayerPlayPauseButton {...usePlayPause()} />;
}

function Times() {
  const times = useWatch(
    audioControllerProvider,
    (state) => `${formatDuration(state.positionMs)} / ${formatDuration(expectedDurationMs(state))}`,
  );
  return (
    <Typography
      variant="caption"
      color="textSecondary"
      sx={{
        display: 'none',
        justifySelf: 'end',
        pr: 1,
        fontVariantNumeric: 'tabular-nums',
        [WIDE]: { display: 'block' },
      }}
    >
      {times}
    </Typography>
  );
}

/** A thin line that grows under the mouse. */
function SeekStrip() {
  const grown = { '--rail': '6px', '--thumb': '12px', '--reach': '18px' };
  return (
    <Box
      sx={{
        '--rail': '2px',
        '--thumb': '0px',
        '--reach': '2px',
        position: 'absolute',
        inset: '0 0 auto',
        '@media (hover: hover)': { '.player-bar:hover &': grown },
        '&:has(:focus-visible, [data-choosing])': grown,
      }}
    >
      <SeekBar seeking={useSeeking()} align="start" />
    </Box>
  );
}
