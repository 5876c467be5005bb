import type { Dirent } from 'node:fs';
import { closeSync, constants, existsSync, fstatSync, openSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

// A job has its thread to itself, and many small reads are much faster when they block it.

export interface Entry {
  readonly name: string;
  readonly path: string;
}

/** The files and folders that a folder holds, without links; none when it is missing. */
export function entriesOf(folder: string): { files: Entry[]; folders: Entry[] } {
  const entries = readEntries(folder);
  return {
    files: entries.filter((entry) => entry.isFile()).map(describe),
    folders: entries.filter((entry) => entry.isDirectory()).map(describe),
  };
}

/** The playlists' folders. Each may be a link, as to another disk, which may be away. */
export function categoriesOf(baseDir: string): Entry[] {
  const entries = readEntries(baseDir);
  return entries.filter((entry) => entry.isDirectory() || entry.isSymbolicLink()).map(describe);
}

/** Those of every depth, but for the folders that can't be read. */
export function filesBelow(folder: string): Entry[] {
  try {
    const { files, folders } = entriesOf(folder);
    return files.concat(folders.flatMap(({ path }) => filesBelow(path)));
  } catch {
    return [];
  }
}

/** Null when the file is missing or damaged: the audio beside it is good without it. */
export function readMetadata(path: string): unknown {
  try {
    return JSON.parse(readRegularFile(path));
  } catch {
    return null;
  }
}

/** Numbers count by their value: episode 2 comes before episode 10. */
export function byName(a: string, b: string): number {
  return byCodeUnits(withLongNumbers(a), withLongNumbers(b)) || byCodeUnits(a, b);
}

function withLongNumbers(name: string): string {
  return name.replaceAll(/\p{Nd}+/gu, (number) => number.padStart(20, '0'));
}

function byCodeUnits(a: string, b: string): number {
  return a < b ? -1 : Number(a > b);
}

/** Whoever opens a pipe waits for its other end, so this opens without waiting and then looks what it has. */
function readRegularFile(path: string): string {
  const file = openSync(path, constants.O_RDONLY | constants.O_NONBLOCK);
  try {
    if (!fstatSync(file).isFile()) throw new Error(`Not a regular file: ${path}`);
    return readFileSync(file, 'utf8');
  } finally {
    closeSync(file);
  }
}

/** Some disks of macOS spell names in decomposed letters. They find them by composed ones too, as the library has them. */
function describe({ name, parentPath }: Dirent): Entry {
  const composed = { name: name.normalize(), path: join(parentPath, name.normalize()) };
  if (composed.name !== name && process.platform === 'darwin' && existsSync(composed.path)) return composed;
  return { name, path: join(parentPath, name) };
}

function readEntries(folder: string): Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return [];
    throw error;
  }
}
