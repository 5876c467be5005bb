import { Button, Tooltip } from '@mui/material';
import { useDialogs } from '../dialogs/dialog-host';
import { type ColorPalette, showColorPalette } from './color-palette-dialog';
import { ColorSwatch } from './color-swatch';
import { formatColor } from './hex-color';

export function ColorPaletteButton(palette: ColorPalette) {
  const dialogs = useDialogs();
  const text = formatColor(palette.color);
  return (
    <Tooltip title={palette.title}>
      <Button
        variant="outlined"
        aria-label={`${palette.title} ${text}`}
        onClick={() => void showColorPalette(dialogs, palette)}
        sx={{ minWidth: 112, minHeight: 34, px: 1.25, gap: '7px', fontSize: 12, fontVariantNumeric: 'tabular-nums' }}
      >
        <ColorSwatch color={palette.color} size={18} />
        {text}
      </Button>
    </Tooltip>
  );
}
