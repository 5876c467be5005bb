import CheckIcon from '@mui/icons-material/Check';
import PlaylistAddIcon from '@mui/icons-material/PlaylistAdd';
import SpeedIcon from '@mui/icons-material/Speed';
import { Box, ListItemIcon, ListItemText, Menu, MenuItem } from '@mui/material';
import { useRef } from 'react';
import { useTexts } from '../../../i18n/use-texts';
import { audioControllerProvider } from '../../../providers/audio/audio-controller';
import { currentTrackProvider, playbackSpeedProvider } from '../../../providers/audio/player-selectors';
import { useContainer, useWatch } from '../../../state/react';
import { useBackCloses } from '../../navigation/overlays';
import { ActionMenuButton } from '../../widgets/action-menu';
import { showAddToPlaylistSheet } from '../../widgets/add-to-playlist-sheet';
import { type OpenDialog, useDialogs } from '../../widgets/dialog-host';
import { ToolButton } from '../../widgets/tool-button';

const SPEEDS = [0.5, 0.75, 1, 1.25, 1.5, 1.75, 2];

/** What can be done with what plays, beside its transport. */
export function PlayerActions() {
  return (
    <>
      <AddToPlaylistButton />
      <MoreMenu />
    </>
  );
}

function AddToPlaylistButton() {
  const t = useTexts();
  const dialogs = useDialogs();
  const track = useWatch(currentTrackProvider);
  if (!track) return null;
  const add = () => showAddToPlaylistSheet(dialogs, [track]);
  return <ToolButton label={t.general.addToPlaylist} Icon={PlaylistAddIcon} onClick={() => void add()} />;
}

function MoreMenu() {
  const container = useContainer();
  const dialogs = useDialogs();
  const place = useRef<HTMLDivElement>(null);
  const speed = () => container.read(playbackSpeedProvider);

  const chooseSpeed = async () => {
    const chosen = await dialogs.open<number>((dialog) => (
      <SpeedMenu {...dialog} anchorEl={place.current} current={speed()} />
    ));
    if (chosen !== undefined) void container.read(audioControllerProvider.notifier).setSpeed(chosen);
  };
  return (
    <Box ref={place}>
      <ActionMenuButton
        actions={() => [{ id: 'speed', icon: SpeedIcon, label: speedLabel(speed()) }]}
        onSelect={() => void chooseSpeed()}
      />
    </Box>
  );
}

interface SpeedMenuProps extends OpenDialog<number> {
  readonly anchorEl: HTMLElement | null;
  readonly current: number;
}

function SpeedMenu({ isOpen, close, onExited, anchorEl, current }: SpeedMenuProps) {
  useBackCloses(isOpen, close);
  return (
    <Menu anchorEl={anchorEl} open={isOpen} onClose={() => close()} slotProps={{ transition: { onExited } }}>
      {SPEEDS.map((speed) => (
        <MenuItem
          key={speed}
          role="menuitemradio"
          aria-checked={speed === current}
          selected={speed === current}
          onClick={() => close(speed)}
        >
          <ListItemIcon>{speed === current && <CheckIcon color="primary" fontSize="small" />}</ListItemIcon>
          <ListItemText>{speedLabel(speed)}</ListItemText>
        </MenuItem>
      ))}
    </Menu>
  );
}

/** 1.0x, 1.25x */
function speedLabel(speed: number): string {
  return `${Number.isInteger(speed) ? speed.toFixed(1) : speed}x`;
}
