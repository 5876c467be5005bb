import MusicNoteIcon from '@mui/icons-material/MusicNote';
import { Box, Typography } from '@mui/material';
import { formatDuration } from '../../../core/formatting/duration';
import { useTexts } from '../../../i18n/use-texts';
import { currentTrackProvider, upcomingTracksProvider } from '../../../providers/audio/player-selectors';
import { useWatch } from '../../../state/react';
import { atMostLines, WINDOW_CLASS_MIN_WIDTH } from '../../theme/layout';
import { TrackCover } from '../../widgets/images/track-cover';
import { ImmersivePlayerScaffold } from '../../widgets/layout/immersive-player-scaffold';
import { CoverArtContainer } from '../../widgets/player/cover-art-container';
import { PlayerPlayPauseButton } from '../../widgets/player/play-pause-button';
import { SeekBar } from '../../widgets/player/seek-bar';
import { TrackBlurredBackdrop } from '../../widgets/player/track-blurred-backdrop';
import { TransportControls } from '../../widgets/player/transport-controls';
import { usePlayPause } from '../../widgets/player/use-play-pause';
import { useSeeking } from '../../widgets/player/use-seeking';
import { PlayerActions } from './player-actions';

const WIDE = `@media (min-width: ${WINDOW_CLASS_MIN_WIDTH.expanded}px) and (min-height: 520px)`;
/** A phone on its side: the controls stand beside the cover. */
const FLAT = '@media (max-height: 479px) and (min-width: 480px)';

/** What plays, in the whole window. */
export function PlayerPage() {
  return (
    <ImmersivePlayerScaffold backdrop={<TrackBlurredBackdrop />} actions={<PlayerActions />}>
      <Box
        sx={{
          '--cover': 'min(max(420px, 46vh), 100vw - 48px)',
          height: 1,
          maxWidth: 720,
          mx: 'auto',
          p: 3,
          display: 'flex',
          flexDirection: 'column',
          justifyContent: 'center',
          gap: 4,
          [FLAT]: { flexDirection: 'row', maxWidth: 'none', alignItems: 'center' },
        }}
      >
        <CoverArt />
        <Box
          sx={{
            display: 'grid',
            // No wider than the page, however long the title is.
            gridTemplateColumns: 'minmax(0, 1fr)',
            gap: 3,
            [WIDE]: { gap: 2 },
            [FLAT]: { flex: 1, minWidth: 0, gap: 1 },
          }}
        >
          <TrackInfo />
          <Progress />
          <Transport />
        </Box>
      </Box>
    </ImmersivePlayerScaffold>
  );
}

/** As large as the room above the controls allows. */
function CoverArt() {
  const track = useWatch(currentTrackProvider);
  return (
    <Box
      sx={{
        flex: '1 1 0',
        minHeight: 0,
        maxHeight: 'var(--cover)',
        containerType: 'size',
        display: 'grid',
        placeContent: 'center',
        // The controls need 272 pixels beside it, and there is a gap.
        [FLAT]: { flex: 'none', height: 1, aspectRatio: 1, maxWidth: 'calc(100% - 304px)' },
      }}
    >
      <Box sx={{ width: 'min(100cqw, 100cqh)' }}>
        <CoverArtContainer>
          {track ? (
            <TrackCover track={track} />
          ) : (
            <Box sx={{ height: 1, display: 'grid', placeContent: 'center' }}>
              <MusicNoteIcon color="primary" sx={{ fontSize: 120 }} />
            </Box>
          )}
        </CoverArtContainer>
      </Box>
      <NextCover />
    </Box>
  );
}

/** Loads unseen, and is there when its turn comes. */
function NextCover() {
  const track = useWatch(upcomingTracksProvider, ([next]) => next);
  return (
    track && (
      <Box sx={{ display: 'none' }}>
        <TrackCover track={track} />
      </Box>
    )
  );
}

function TrackInfo() {
  const t = useTexts();
  const track = useWatch(currentTrackProvider);
  return (
    <Box sx={{ textAlign: 'center' }}>
      <Typography
        variant="h5"
        component="h1"
        sx={{
          // Room for the dots, which else are cut where they end the line.
          px: 1,
          fontWeight: 700,
          textWrap: 'balance',
          ...atMostLines(2),
        }}
      >
        {track ? track.title : t.player.noTrackPlaying}
      </Typography>
      <Typography noWrap color="textSecondary" sx={{ mt: 1 }}>
        {track ? (track.artist ?? t.general.unknownArtist) : t.player.selectTrackToPlay}
      </Typography>
    </Box>
  );
}

function Progress() {
  const seeking = useSeeking();
  return (
    <Box sx={{ '--rail': '4px', '--thumb': '12px', '--reach': '40px' }}>
      <SeekBar seeking={seeking} />
      <Box sx={{ mt: -0.5, display: 'flex', justifyContent: 'space-between' }}>
        <Time>{seeking.positionMs}</Time>
        <Time>{seeking.durationMs}</Time>
      </Box>
    </Box>
  );
}

function Time({ children }: { children: number }) {
  return (
    <Typography variant="caption" color="textSecondary" sx={{ fontVariantNumeric: 'tabular-nums' }}>
      {formatDuration(children)}
    </Typography>
  );
}

function Transport() {
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', justifyContent: 'space-around' }}>
      <TransportControls modeIconSize={24} skipIconSize={40}>
        <PlayPause />
      </TransportControls>
    </Box>
  );
}

/** By itself, so that no other button is drawn with it. */
function PlayPause() {
  const hasTrack = useWatch(currentTrackProvider, (track) => track !== null);
  return <PlayerPlayPauseButton isEnabled={hasTrack} {...usePlayPause()} />;
}
