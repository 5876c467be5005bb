import LyricsOutlinedIcon from '@mui/icons-material/LyricsOutlined';
import { useTexts } from '../../../../i18n/use-texts';
import { audioSettingsProvider } from '../../../../providers/audio/audio-settings';
import { useContainer, useWatch } from '../../../../state/react';
import { useNavigation } from '../../../navigation/navigation';
import { FeatureTile } from '../tiles/switch-tile';

export function AutoMatchLyricsTile() {
  const t = useTexts();
  const navigation = useNavigation();
  const settings = useContainer().read(audioSettingsProvider.notifier);
  const { autoMatchLyrics, isLoading } = useWatch(audioSettingsProvider);
  return (
    <FeatureTile
      Icon={LyricsOutlinedIcon}
      {...t.settings.autoMatchLyrics}
      isOn={autoMatchLyrics}
      isDisabled={isLoading}
      onChange={(isOn) => void settings.setAutoMatchLyrics(isOn)}
      configureLabel={t.settings.lyricsSourceSettings.title}
      onConfigure={() => navigation.open('/settings/lyrics-source')}
    />
  );
}
