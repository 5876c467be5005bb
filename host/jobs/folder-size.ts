import { lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { JobContext } from './job';

/** The bytes of all files below a folder. */
export async function folderSize(folder: string, { signal, access }: JobContext): Promise<number> {
  let total = 0;
  for (const entry of await readdir(access.check(folder), { withFileTypes: true, recursive: true })) {
    signal.throwIfAborted();
    if (entry.isFile()) total += (await lstat(join(entry.parentPath, entry.name))).size;
  }
  return total;
}
