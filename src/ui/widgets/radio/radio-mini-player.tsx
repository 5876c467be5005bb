import { Box } from '@mui/material';
import { formatCount } from '../../../core/formatting/count';
import { formatDuration } from '../../../core/formatting/duration';
import { useTexts } from '../../../i18n/use-texts';
import type { Texts } from '../../../i18n/zh-cn';
import { currentRadioStationProvider, radioControllerProvider } from '../../../providers/radio/radio-controller';
import type { RadioState } from '../../../services/radio/radio-state';
import { useWatch } from '../../../state/react';
import { RADIUS } from '../../theme/layout';
import { RadioCoverImage } from '../images/radio-cover-image';
import { MiniPlayerPlayPauseButton } from '../player/play-pause-button';
import { PlayerBar, PlayerBarControls, PlayerBarTitle } from '../player/player-bar';
import { useSpacePauses } from '../player/use-space-pauses';
import { RadioControls, useRadioPlayPause } from './radio-controls';

export function RadioMiniPlayer() {
  const playPause = useRadioPlayPause();
  useSpacePauses(playPause.onPress);
  return (
    <PlayerBar>
      <PlayingStation />
      <PlayerBarControls>
        <RadioControls iconSize={24}>
          <MiniPlayerPlayPauseButton {...playPause} />
        </RadioControls>
      </PlayerBarControls>
    </PlayerBar>
  );
}

function PlayingStation() {
  const t = useTexts();
  const station = useWatch(currentRadioStationProvider);
  const status = useWatch(radioControllerProvider, (state) => statusOf(state, t));
  if (!station) return null;
  return (
    <PlayerBarTitle path="/radio-player" title={station.title} subtitle={status}>
      <Box sx={{ width: 48, height: 48, borderRadius: RADIUS.md, overflow: 'hidden' }}>
        <RadioCoverImage imageUrl={station.thumbnailUrl} variant="compact" />
      </Box>
    </PlayerBarTitle>
  );
}

function statusOf(state: RadioState, t: Texts): string {
  const { currentStation, isPlaying, playDurationMs, viewerCount, reconnectAttempts, isBuffering } = state;
  if (state.reconnectMessage && reconnectAttempts === 0) return state.reconnectMessage;
  const parts = [
    currentStation?.hostName,
    isPlaying && formatDuration(playDurationMs),
    viewerCount !== null && t.radio.viewersCount({ count: formatCount(viewerCount) }),
    reconnectAttempts > 0 ? t.radio.reconnecting : isBuffering && t.radio.buffering,
  ];
  return parts.filter(Boolean).join(' · ') || t.radio.live;
}
