import PaletteOutlinedIcon from '@mui/icons-material/PaletteOutlined';
import { Box } from '@mui/material';
import { useTexts } from '../../../../i18n/use-texts';
import { themeProvider } from '../../../../providers/settings/theme';
import { useWatch } from '../../../../state/react';
import { hexOf } from '../../../theme/argb';
import { defaultPresetColor, themePresetColorFor } from '../../../theme/theme-presets';
import { useDialogs } from '../../../widgets/dialogs/dialog-host';
import { Tile } from '../tiles/tile';
import { ThemeColorDialog } from './theme-color-dialog';

export function ThemeColorTile() {
  const t = useTexts();
  const dialogs = useDialogs();
  const color = useWatch(themeProvider, ({ primaryColor }) => primaryColor);
  const preset = themePresetColorFor(color);
  return (
    <Tile
      Icon={PaletteOutlinedIcon}
      title={t.settings.themeColor.title}
      subtitle={preset ? t.settings.themeColor.colors[preset.id] : t.general.custom}
      trailing={
        <Box
          style={{ backgroundColor: hexOf(color ?? defaultPresetColor.color) }}
          sx={{ width: 24, height: 24, borderRadius: '50%', border: 1, borderColor: 'divider' }}
        />
      }
      onClick={() => void dialogs.open<never>((dialog) => <ThemeColorDialog {...dialog} />)}
    />
  );
}
