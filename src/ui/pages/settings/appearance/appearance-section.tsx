import { useTexts } from '../../../../i18n/use-texts';
import { SettingsSection } from '../tiles/settings-section';
import { FontTile } from './font-tile';
import { LanguageTile } from './language-tile';
import { ThemeColorTile } from './theme-color-tile';
import { ThemeModeTile } from './theme-mode-tile';

export function AppearanceSection() {
  const t = useTexts();
  return (
    <SettingsSection title={t.settings.appearance}>
      <ThemeModeTile />
      <ThemeColorTile />
      <FontTile />
      <LanguageTile />
    </SettingsSection>
  );
}
