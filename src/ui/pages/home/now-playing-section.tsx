import PauseIcon from '@mui/icons-material/PauseRounded';
import PlayIcon from '@mui/icons-material/PlayArrowRounded';
import { ButtonBase } from '@mui/material';
import { alpha } from '@mui/material/styles';
import { useTexts } from '../../../i18n/use-texts';
import { audioControllerProvider } from '../../../providers/audio/audio-controller';
import { currentTrackProvider, nowPlayingTrackProvider } from '../../../providers/audio/player-selectors';
import { showRadioPlaybackUiProvider } from '../../../providers/radio/radio-playback-ui';
import { useContainer, useWatch } from '../../../state/react';
import { RADIUS } from '../../theme/layout';
import { rowFocus } from '../../widgets/gestures/row-focus';
import { TrackThumbnail } from '../../widgets/images/track-thumbnail';
import { HomeSection } from './home-section';
import { TrackLines } from './track-lines';

/**
 * The current track, even while the radio is on. Clicking it toggles playback, returns from the radio, or retries after
 * a failure.
 */
export function NowPlayingSection() {
  const t = useTexts();
  const container = useContainer();
  const track = useWatch(currentTrackProvider);
  const isNowPlaying = useWatch(nowPlayingTrackProvider, (playing) => playing !== null);
  const hasStation = useWatch(showRadioPlaybackUiProvider);
  const isPlaying = useWatch(audioControllerProvider, (state) => state.isPlaying) && !hasStation;
  if (!track) return null;
  const press = async () => {
    if (!hasStation) return container.read(audioControllerProvider.notifier).togglePlayPause();
    const { radioControllerProvider } = await import('../../../providers/radio/radio-controller');
    return container.read(radioControllerProvider.notifier).returnToMusic();
  };
  const Icon = isPlaying ? PauseIcon : PlayIcon;
  return (
    <HomeSection title={isNowPlaying ? t.home.nowPlaying : t.home.continueListening}>
      <ButtonBase
        {...rowFocus}
        onClick={() => void press()}
        sx={({ palette }) => ({
          display: 'flex',
          width: 'calc(100% - 32px)',
          mx: 2,
          p: 1.5,
          gap: 1.5,
          borderRadius: RADIUS.lg,
          bgcolor: alpha(palette.primaryContainer, 0.3),
          '@media (hover: hover)': { '&:hover': { bgcolor: alpha(palette.primaryContainer, 0.5) } },
        })}
      >
        <TrackThumbnail track={track} size={56} borderRadius={RADIUS.md} />
        <TrackLines track={track} isBold />
        <Icon titleAccess={isPlaying ? t.general.pause : t.general.play} sx={{ fontSize: 32, mr: 0.5 }} />
      </ButtonBase>
    </HomeSection>
  );
}
