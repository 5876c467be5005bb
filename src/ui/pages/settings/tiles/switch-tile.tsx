import SettingsOutlinedIcon from '@mui/icons-material/SettingsOutlined';
import { Box, Switch } from '@mui/material';
import { ToolButton } from '../../../widgets/menus/tool-button';
import { LABEL_TILE, TILE, Tile, TileLabel, type TileLabelProps } from './tile';

export interface SwitchTileProps extends TileLabelProps {
  readonly isOn: boolean;
  readonly isDisabled?: boolean;
  readonly onChange: (isOn: boolean) => void;
}

/** A press anywhere on the row throws its switch. */
export function SwitchTile({ isOn, isDisabled = false, onChange, ...label }: SwitchTileProps) {
  return (
    <Box component="label" sx={isDisabled ? TILE : LABEL_TILE}>
      <TileLabel {...label} />
      <Switch checked={isOn} disabled={isDisabled} onChange={(_, checked) => onChange(checked)} />
    </Box>
  );
}

export interface FeatureTileProps extends SwitchTileProps {
  /** For the button that leads to the details. */
  readonly configureLabel: string;
  readonly onConfigure: () => void;
}

/** A switch with details behind it. A press on the row switches it on; only the next one opens the details. */
export function FeatureTile({ isOn, isDisabled, onChange, configureLabel, onConfigure, ...label }: FeatureTileProps) {
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.5, pr: 2 }}>
      <Tile {...label} trailing={null} isBusy={isDisabled} onClick={() => (isOn ? onConfigure() : onChange(true))} />
      {isOn && !isDisabled && <ToolButton label={configureLabel} Icon={SettingsOutlinedIcon} onClick={onConfigure} />}
      <Switch
        checked={isOn}
        disabled={isDisabled}
        onChange={(_, checked) => onChange(checked)}
        slotProps={{ input: { 'aria-label': label.title } }}
      />
    </Box>
  );
}
