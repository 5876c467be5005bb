import { playlistFolderOf } from '../../platform/download-layout';
import type { Files } from '../../platform/files';

/** Of the paths of downloads that are not there, those whose files were deleted. A disk may be away with the others. */
export async function deletedAmong(files: Files, missing: readonly string[]): Promise<readonly string[]> {
  const areDeleted = await Promise.all(missing.map((path) => isDeletedFrom(files, playlistFolderOf(path))));
  return missing.filter((_, index) => areDeleted[index]);
}

async function isDeletedFrom(files: Files, playlistFolder: string): Promise<boolean> {
  if (await files.folderExists(playlistFolder)) return true;
  const [, baseDir = '', name] = /^(.*)[\\/](.*)$/s.exec(playlistFolder) ?? [];
  if (!(await files.folderExists(baseDir))) return false;
  // A disk leaves an empty folder where it was, or a link that leads nowhere.
  const left = await files.list(baseDir);
  return left.length > 0 && left.every((entry) => entry.name !== name);
}
