import { mkdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import type { ApplicationFolders } from '../src/platform/files';

/** The system's place for what applications keep. */
export function defaultDataFolder(): string {
  switch (process.platform) {
    case 'win32':
      return join(process.env.LOCALAPPDATA ?? join(homedir(), 'AppData', 'Local'), 'QOR');
    case 'darwin':
      return join(homedir(), 'Library', 'Application Support', 'QOR');
    default:
      return join(process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'qor');
  }
}

export function createFolders(dataFolder: string): ApplicationFolders {
  const data = resolve(dataFolder);
  const folders = {
    data,
    documents: join(data, 'documents'),
    cache: join(data, 'cache'),
    temporary: join(data, 'temporary'),
  };
  for (const folder of Object.values(folders)) mkdirSync(folder, { recursive: true, mode: 0o700 });
  return folders;
}
