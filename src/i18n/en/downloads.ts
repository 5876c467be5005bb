import type { Texts } from '../zh-cn';

export const download: Texts['download'] = {
  pathNotConfigured: 'Download path not configured',
};

export const downloadPathSetup: Texts['downloadPathSetup'] = {
  title: 'Set Download Path',
  description: 'To download music, select a folder where you have write permission.',
  selectFolder: 'Select Folder',
  saveFailed: ({ error }) => `Download path setup failed: ${error}`,
};

export const changeDownloadPathDialog: Texts['changeDownloadPathDialog'] = {
  changeDownloadPath: 'Change download path',
  selectFolder: 'Select folder',
  updating: 'Updating',
  operationFailed: 'Operation failed',
  changeWarning: 'Changing download path will clear all saved download path information.',
  filesNotDeleted: 'Downloaded files will not be deleted, but you need to rescan to display them.',
  selectNewFolder: 'Please select a new download folder...',
  updatingSettings: 'Updating settings...',
  unknownError: 'Unknown error',
  continueButton: 'Continue',
  closeButton: 'Close',
  pathChanged: 'Download path changed, please click refresh to scan local files',
};
