import SpeakerIcon from '@mui/icons-material/SpeakerOutlined';
import VolumeDownIcon from '@mui/icons-material/VolumeDown';
import VolumeOffIcon from '@mui/icons-material/VolumeOff';
import VolumeUpIcon from '@mui/icons-material/VolumeUp';
import { Slider } from '@mui/material';
import { useTexts } from '../../../i18n/use-texts';
import { audioControllerProvider } from '../../../providers/audio/audio-controller';
import { desktopAudioDeviceStateProvider } from '../../../providers/audio/player-selectors';
import { AUTOMATIC_DEVICE } from '../../../services/audio/back-ends/audio-service';
import { useContainer, useWatch } from '../../../state/react';
import { ActionMenuButton } from '../menus/action-menu';
import { ToolButton } from '../menus/tool-button';

export function OutputControls() {
  return (
    <>
      <Volume />
      <DeviceMenu />
    </>
  );
}

function Volume() {
  const t = useTexts();
  const controller = useContainer().read(audioControllerProvider.notifier);
  const percent = useWatch(audioControllerProvider, ({ volume }) => Math.round(volume * 100));
  const isMuted = percent === 0;
  const AudibleIcon = percent < 50 ? VolumeDownIcon : VolumeUpIcon;
  return (
    <>
      <ToolButton
        label={isMuted ? t.player.unmute : t.player.mute}
        Icon={isMuted ? VolumeOffIcon : AudibleIcon}
        onClick={() => void controller.toggleMute()}
      />
      <Slider
        aria-label={t.player.volume}
        getAriaValueText={(value) => `${value}%`}
        size="small"
        step={2}
        value={percent}
        onChange={(_, value) => void controller.previewVolume(value / 100)}
        onChangeCommitted={(_, value) => void controller.setVolume(value / 100)}
        sx={{ flex: '0 1 112px', ml: 1, mr: 2, '& .MuiSlider-rail': { bgcolor: 'text.primary', opacity: 0.2 } }}
      />
    </>
  );
}

function DeviceMenu() {
  const t = useTexts();
  const container = useContainer();
  const { audioDevices, currentDevice } = useWatch(desktopAudioDeviceStateProvider);
  if (audioDevices.length < 2) return null;
  const actions = () =>
    audioDevices.map(({ name, description }) => ({
      id: name,
      label: name === AUTOMATIC_DEVICE.name ? t.player.audioDeviceAuto : description || name,
      isSelected: name === (currentDevice ?? AUTOMATIC_DEVICE).name,
    }));
  const choose = (id: string) => {
    const device = audioDevices.find(({ name }) => name === id);
    if (device) void container.read(audioControllerProvider.notifier).setAudioDevice(device);
  };
  return <ActionMenuButton label={t.player.audioDevice} Icon={SpeakerIcon} actions={actions} onSelect={choose} />;
}
