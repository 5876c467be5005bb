import { createBootstrapSettings, repairSettingsInvariants, SETTINGS_VERSION } from '../../data/database/migration';
import { Settings, SourceSettingsEntry } from '../../data/models/settings';
import type { SettingsBackup } from './format/settings-backup';

/** The backup's settings, but for those that belong to this machine. */
export function restoredSettings(backup: SettingsBackup, current: Settings | null): Settings {
  const own = current ?? createBootstrapSettings();
  const settings = new Settings({
    ...backup,
    // With an older one, the next start would migrate over what was restored.
    schemaVersion: SETTINGS_VERSION,
    sourceSettings: backup.sourceSettings.map((entry) => new SourceSettingsEntry(entry)),
    minimizeToTrayOnClose: own.minimizeToTrayOnClose,
    enableGlobalHotkeys: own.enableGlobalHotkeys,
    launchAtStartup: own.launchAtStartup,
    launchMinimized: own.launchMinimized,
    hotkeyConfig: own.hotkeyConfig,
    customDownloadDir: own.customDownloadDir,
    preferredAudioDeviceId: own.preferredAudioDeviceId,
    preferredAudioDeviceName: own.preferredAudioDeviceName,
  });
  // They are in force at once, and an interval of 0 minutes would ask the services without pause.
  repairSettingsInvariants(settings);
  return settings;
}
