import { useTexts } from '../../../../i18n/use-texts';
import { SettingsSection } from '../tiles/settings-section';
import { LanguageTile } from './language-tile';
import { ThemeModeTile } from './theme-mode-tile';

export function AppearanceSection() {
  const t = useTexts();
  return (
    <SettingsSection title={t.settings.appearance}>
      <ThemeModeTile />
      <LanguageTile />
    </SettingsSection>
  );
}
