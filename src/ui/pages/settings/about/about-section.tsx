import CodeIcon from '@mui/icons-material/Code';
import MenuBookOutlinedIcon from '@mui/icons-material/MenuBookOutlined';
import { useTexts } from '../../../../i18n/use-texts';
import { SettingsSection } from '../tiles/settings-section';
import { NavigationTile } from '../tiles/tile';
import { CheckUpdateTile } from './check-update-tile';
import { VersionTile } from './version-tile';

export function AboutSection() {
  const t = useTexts();
  return (
    <SettingsSection title={t.settings.about}>
      <NavigationTile Icon={MenuBookOutlinedIcon} {...t.settings.userGuide} path="/settings/user-guide" />
      <CheckUpdateTile />
      <VersionTile />
      <NavigationTile Icon={CodeIcon} {...t.settings.openSource} path="/settings/licenses" />
    </SettingsSection>
  );
}
