import { useTexts } from '../../../i18n/use-texts';
import { AboutSection } from './about/about-section';
import { AccountSection } from './account/account-section';
import { AppearanceSection } from './appearance/appearance-section';
import { BackupSection } from './backup/backup-section';
import { CacheSection } from './cache/cache-section';
import { DeveloperSection } from './developer/developer-section';
import { PlaybackSection } from './playback/playback-section';
import { StorageSection } from './storage/storage-section';
import { SettingsFrame } from './tiles/settings-frame';

export function SettingsPage() {
  const t = useTexts();
  return (
    <SettingsFrame title={t.settings.title}>
      <AccountSection />
      <AppearanceSection />
      <PlaybackSection />
      <CacheSection />
      <StorageSection />
      <BackupSection />
      <AboutSection />
      <DeveloperSection />
    </SettingsFrame>
  );
}
