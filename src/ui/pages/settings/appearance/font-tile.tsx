import FontDownloadOutlinedIcon from '@mui/icons-material/FontDownloadOutlined';
import { useTexts } from '../../../../i18n/use-texts';
import { themeProvider } from '../../../../providers/settings/theme';
import { useContainer, useWatch } from '../../../../state/react';
import { fontStyleOf } from '../../../theme/app-theme';
import { availableFonts } from '../../../theme/theme-presets';
import { ChoiceTile } from '../tiles/choice-tile';

export function FontTile() {
  const t = useTexts();
  const theme = useContainer().read(themeProvider.notifier);
  const chosen = useWatch(themeProvider, ({ fontFamily }) => fontFamily);
  const option = availableFonts.find(({ fontFamily }) => fontFamily === chosen);
  const sample = (fontFamily: string | null, text: string) => <span style={fontStyleOf(fontFamily)}>{text}</span>;
  return (
    <ChoiceTile<string | null>
      Icon={FontDownloadOutlinedIcon}
      title={t.settings.font.title}
      subtitle={option ? t.settings.font[option.label] : chosen || t.general.systemDefault}
      dialogTitle={t.settings.font.selectTitle}
      choices={[
        { value: null, label: sample(null, t.general.systemDefault) },
        ...availableFonts.map(({ fontFamily, label }) => ({
          value: fontFamily,
          label: sample(fontFamily, t.settings.font[label]),
          description: fontFamily,
        })),
      ]}
      value={chosen || null}
      onChoose={(fontFamily) => void theme.setFontFamily(fontFamily)}
    />
  );
}
