import type { SvgIconComponent } from '@mui/icons-material';
import { Chip } from '@mui/material';
import { TOUCH_AREA } from '../../theme/layout';

export interface ChoiceChipProps {
  readonly name: string;
  readonly Icon?: SvgIconComponent;
  readonly isSelected: boolean;
  readonly isDisabled?: boolean;
  readonly onClick: () => void;
}

export function ChoiceChip({ name, Icon, isSelected, isDisabled = false, onClick }: ChoiceChipProps) {
  // Includes the border, because in a dialog the fill alone hardly stands out from the background.
  const selectedColors = { bgcolor: 'secondaryContainer', color: 'onSecondaryContainer', borderColor: 'primary.main' };
  return (
    <Chip
      label={name}
      icon={Icon && <Icon color="inherit" sx={{ fontSize: 16, '&&': { ml: 1, mr: -0.25 } }} />}
      aria-pressed={isSelected}
      variant="outlined"
      disabled={isDisabled}
      onClick={onClick}
      sx={{
        ...TOUCH_AREA,
        flexShrink: 0,
        '&:focus-visible': { outlineWidth: 3, outlineOffset: -3 },
        '& .MuiChip-label': { px: { xs: 1, sm: 1.5 } },
        ...(isSelected && { ...selectedColors, '&&:hover, &&:focus-visible': selectedColors }),
      }}
    />
  );
}
