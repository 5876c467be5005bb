import GraphicEqIcon from '@mui/icons-material/GraphicEq';
import HistoryIcon from '@mui/icons-material/History';
import MyLocationIcon from '@mui/icons-material/MyLocation';
import { useTexts } from '../../../../i18n/use-texts';
import { playbackSettingsProvider } from '../../../../providers/audio/playback-settings';
import { useContainer, useWatch } from '../../../../state/react';
import { AutoMatchLyricsTile } from '../lyrics/auto-match-lyrics-tile';
import { SettingsSection } from '../tiles/settings-section';
import { SwitchTile } from '../tiles/switch-tile';
import { NavigationTile } from '../tiles/tile';
import { RememberPositionTile } from './remember-position-tile';

export function PlaybackSection() {
  const t = useTexts();
  return (
    <SettingsSection title={t.settings.playback}>
      <NavigationTile Icon={GraphicEqIcon} {...t.settings.audioQuality} path="/settings/audio" />
      <NavigationTile Icon={HistoryIcon} {...t.settings.playHistory} path="/history" />
      <AutoScrollTile />
      <RememberPositionTile />
      <AutoMatchLyricsTile />
    </SettingsSection>
  );
}

function AutoScrollTile() {
  const t = useTexts();
  const playback = useContainer().read(playbackSettingsProvider.notifier);
  const { autoScrollToCurrentTrack, isLoading } = useWatch(playbackSettingsProvider);
  return (
    <SwitchTile
      Icon={MyLocationIcon}
      {...t.settings.autoScrollToPlaying}
      isOn={autoScrollToCurrentTrack}
      isDisabled={isLoading}
      onChange={(isOn) => void playback.setAutoScrollToCurrentTrack(isOn)}
    />
  );
}
