import DeveloperModeIcon from '@mui/icons-material/DeveloperModeOutlined';
import { useTexts } from '../../../../i18n/use-texts';
import { developerOptionsProvider } from '../../../../providers/settings/developer-options';
import { useWatch } from '../../../../state/react';
import { SettingsSection } from '../tiles/settings-section';
import { NavigationTile } from '../tiles/tile';

export function DeveloperSection() {
  const { title, subtitle } = useTexts().settings.developerOptions;
  const isEnabled = useWatch(developerOptionsProvider, (options) => options.isEnabled);
  return (
    isEnabled && (
      <SettingsSection title={title}>
        <NavigationTile Icon={DeveloperModeIcon} title={title} subtitle={subtitle} path="/settings/developer" />
      </SettingsSection>
    )
  );
}
