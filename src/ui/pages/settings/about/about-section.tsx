import { useTexts } from '../../../../i18n/use-texts';
import { SettingsSection } from '../tiles/settings-section';
import { VersionTile } from './version-tile';

export function AboutSection() {
  const t = useTexts();
  return (
    <SettingsSection title={t.settings.about}>
      <VersionTile />
    </SettingsSection>
  );
}
