import type { Texts } from '../zh-cn';

export const updateDialog: Texts['updateDialog'] = {
  title: 'New Version Available',
  releaseNotes: 'Release Notes',
  viewChangelog: 'View full changelog',
  downloading: ({ percent }) => `Downloading... ${percent}%`,
  installingRestart: 'Installing update, app will restart...',
  installingOpening: 'Opening installer...',
  readyToInstall: 'Ready to install',
  installPermissionRequired: 'Allow QOR to install unknown apps before continuing',
  openInstallSettings: 'Open install settings',
  later: 'Later',
  retry: 'Retry',
  updateNow: 'Update Now',
  openReleasePage: 'Open release page',
  installNow: 'Install',
};

export const updateProvider: Texts['updateProvider'] = {
  checkFailed: 'Failed to check for updates',
  downloadFailed: 'Failed to download update',
  installFailed: 'Failed to install update',
};
