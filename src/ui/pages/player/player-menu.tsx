import CheckIcon from '@mui/icons-material/Check';
import SpeedIcon from '@mui/icons-material/Speed';
import { Box, ListItemIcon, ListItemText, Menu, MenuItem } from '@mui/material';
import { useRef } from 'react';
import { audioControllerProvider } from '../../../providers/audio/audio-controller';
import { playbackSpeedProvider } from '../../../providers/audio/player-selectors';
import { useContainer } from '../../../state/react';
import { useBackCloses } from '../../navigation/overlays';
import { ActionMenuButton } from '../../widgets/action-menu';
import { type OpenDialog, useDialogs } from '../../widgets/dialog-host';

const SPEEDS = [0.5, 0.75, 1, 1.25, 1.5, 1.75, 2];

/** What the player can do beside its transport. */
export function PlayerMenu() {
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
