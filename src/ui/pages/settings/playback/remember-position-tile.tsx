import RestoreIcon from '@mui/icons-material/Restore';
import { useTexts } from '../../../../i18n/use-texts';
import { playbackSettingsProvider } from '../../../../providers/audio/playback-settings';
import { useContainer, useWatch } from '../../../../state/react';
import { useDialogs } from '../../../widgets/dialogs/dialog-host';
import { FeatureTile } from '../tiles/switch-tile';
import { RewindDialog } from './rewind-dialog';

export function RememberPositionTile() {
  const t = useTexts();
  const dialogs = useDialogs();
  const playback = useContainer().read(playbackSettingsProvider.notifier);
  const { rememberPlaybackPosition, isLoading } = useWatch(playbackSettingsProvider);
  return (
    <FeatureTile
      Icon={RestoreIcon}
      title={t.settings.rememberPosition.title}
      subtitle={rememberPlaybackPosition ? t.general.enabled : t.general.disabled}
      isOn={rememberPlaybackPosition}
      isDisabled={isLoading}
      onChange={(isOn) => void playback.setRememberPlaybackPosition(isOn)}
      configureLabel={t.settings.rememberPosition.configRewind}
      onConfigure={() => void dialogs.open<never>((dialog) => <RewindDialog {...dialog} />)}
    />
  );
}
