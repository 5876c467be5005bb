import type { Texts } from '../zh-cn';

export const window: Texts['window'] = {
  openElsewhere: 'QOR is open in another window',
  useHere: 'Use it here',
  ended: 'QOR has ended. Start it again to go on',
  libraryLocked: 'Another QOR is using this library. Close it, then start again',
  libraryDamaged: 'The library file is damaged. QOR left it as it was: restore a backup, or move it away to begin anew',
  diskFull: 'The disk is full, so the library cannot be written to. Make some room, then try again',
  folderReadOnly: 'The library’s folder cannot be written to. Check its permissions',
  sqliteBlocked: 'This system refuses to load SQLite, with which QOR keeps the library',
  sqliteBlockedByWindows:
    'Windows refuses to load SQLite, with which QOR keeps the library. Smart App Control may be the cause: it is set in Windows Security, under “App & browser control”',
};

export const pathChooser: Texts['pathChooser'] = {
  home: 'Home',
  music: 'Music',
  downloads: 'Downloads',
  path: 'Path',
  parentFolder: 'Parent folder',
  newFolder: 'New folder',
  folderName: 'Folder name',
  create: 'Create',
  chooseFolder: 'Choose this folder',
  contents: 'Contents',
  noFolders: 'No folders in here',
  noFiles: ({ extension }) => `No folders or ${extension} files in here`,
  noSuchFolder: 'There is no such folder',
  invalidName: 'A folder cannot have this name',
};
