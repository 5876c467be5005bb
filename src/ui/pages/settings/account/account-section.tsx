import ManageAccountsIcon from '@mui/icons-material/ManageAccounts';
import { useTexts } from '../../../../i18n/use-texts';
import { SettingsSection } from '../tiles/settings-section';
import { NavigationTile } from '../tiles/tile';

export function AccountSection() {
  const t = useTexts();
  return (
    <SettingsSection title={t.settings.account}>
      <NavigationTile Icon={ManageAccountsIcon} {...t.settings.accountManagement} path="/settings/account" />
    </SettingsSection>
  );
}
