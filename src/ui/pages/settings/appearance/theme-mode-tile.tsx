import BrightnessAutoOutlinedIcon from '@mui/icons-material/BrightnessAutoOutlined';
import DarkModeOutlinedIcon from '@mui/icons-material/DarkModeOutlined';
import LightModeOutlinedIcon from '@mui/icons-material/LightModeOutlined';
import { useMediaQuery } from '@mui/material';
import type { ThemeMode } from '../../../../data/models/settings';
import { useTexts } from '../../../../i18n/use-texts';
import { themeProvider } from '../../../../providers/settings/theme';
import { useContainer, useWatch } from '../../../../state/react';
import { ChoiceTile } from '../tiles/choice-tile';
import { SystemChoice } from './system-choice';

const ICONS = { system: BrightnessAutoOutlinedIcon, light: LightModeOutlinedIcon, dark: DarkModeOutlinedIcon };

export function ThemeModeTile() {
  const { title, selectTitle, followSystem, light, dark } = useTexts().settings.theme;
  const theme = useContainer().read(themeProvider.notifier);
  const mode = useWatch(themeProvider, ({ themeMode }) => themeMode);
  const present = useMediaQuery('(prefers-color-scheme: dark)') ? dark : light;
  return (
    <ChoiceTile<ThemeMode>
      Icon={ICONS[mode]}
      title={title}
      subtitle={{ system: followSystem, light, dark }[mode]}
      dialogTitle={selectTitle}
      choices={[
        { value: 'system', label: <SystemChoice label={followSystem} present={present} />, Icon: ICONS.system },
        { value: 'light', label: light, Icon: ICONS.light },
        { value: 'dark', label: dark, Icon: ICONS.dark },
      ]}
      value={mode}
      onChoose={(chosen) => void theme.setThemeMode(chosen)}
    />
  );
}
