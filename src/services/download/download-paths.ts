import type { Track } from '../../data/models/track';
import type { SettingsRepository } from '../../data/repositories/settings-repository';
import { audioFileName, UNCATEGORIZED } from '../../platform/download-layout';
import { Paths } from '../../platform/paths';
import type { Platform } from '../../platform/platform';

/** What file systems refuse in names, and the full-width twins that they take. */
const FULL_WIDTH: Readonly<Record<string, string>> = {
  '/': '／',
  '\\': '＼',
  ':': '：',
  '*': '＊',
  '?': '？',
  '"': '＂',
  '<': '＜',
  '>': '＞',
  '|': '｜',
};
const MAXIMUM_LENGTH = 200;
/** What Linux and Android allow in one name. */
const MAXIMUM_BYTES = 255;
const WINDOWS_DEVICE = /^(?:con|prn|aux|nul|com[1-9]|lpt[1-9])$/i;

export async function pathsOf({ system }: Platform): Promise<Paths> {
  return new Paths((await system.information()).pathSeparator);
}

/** The folder below which each playlist has a folder of downloads. It may not exist yet. */
export async function getDefaultBaseDir(settings: SettingsRepository, platform: Platform): Promise<string> {
  const { customDownloadDir } = await settings.get();
  if (customDownloadDir) return customDownloadDir;
  const [paths, folders] = await Promise.all([pathsOf(platform), platform.files.folders()]);
  return unchosenBaseDir(paths, folders);
}

/** A phone has an `externalStorage`, "Android/data/<application>/files" on the storage that holds its music. */
export function unchosenBaseDir(paths: Paths, folders: { documents: string; externalStorage?: string }): string {
  const { documents, externalStorage } = folders;
  return externalStorage ? paths.join(externalStorage, '../../../..', 'Music', 'QOR') : paths.join(documents, 'QOR');
}

/** The track's audio file. No name can lead out of the base folder. */
export function computeDownloadPath(
  paths: Paths,
  baseDir: string,
  playlistName: string | null,
  track: Track,
  namesTaken = 0,
): string {
  const videoFolder = `${sanitizeFileName(track.sourceId)}_${sanitizeFileName(track.parentTitle ?? track.title)}`;
  return paths.join(
    baseDir,
    categoryFolderName(playlistName),
    shortened(videoFolder),
    audioFileName(track, namesTaken),
  );
}

export function categoryFolderName(playlistName: string | null): string {
  return playlistName === null ? UNCATEGORIZED : shortened(sanitizeFileName(playlistName));
}

/**
 * Whether two names, of playlists or of folders that are there, may stand for the same folder: some disks ignore case,
 * and earlier versions gave names that are avoided now. Where another name fits exactly, that one counts.
 */
export function maySharePlaylistFolder(a: string, b: string): boolean {
  return foldedPath(categoryFolderName(a)) === foldedPath(categoryFolderName(b));
}

/** The same for all paths that some disk takes for one: case may not count, nor whether letters are composed. */
export function foldedPath(path: string): string {
  return path.normalize().toLowerCase();
}

/** The base folder itself counts as inside. */
export function isPathInsideBase(paths: Paths, path: string, baseDir: string): boolean {
  const asFolder = (each: string) => paths.normalise(each).replace(/[\\/]?$/, paths.separator);
  return asFolder(path).startsWith(asFolder(baseDir));
}

/** A name that serves for a file or folder everywhere; never empty. */
export function sanitizeFileName(name: string): string {
  const safe = name
    .replace(/\p{Cc}+/gu, ' ')
    .replace(/[/\\:*?"<>|]/g, (character) => FULL_WIDTH[character] ?? '')
    .trim()
    .slice(0, MAXIMUM_LENGTH);
  return avoidWindowsReservedName(withSoundEnd(safe)) || 'untitled';
}

/** By whole characters. A name that was cut in the middle of one would be another on the disk. */
function shortened(name: string): string {
  const { read } = new TextEncoder().encodeInto(name, new Uint8Array(MAXIMUM_BYTES));
  return withSoundEnd(name.slice(0, read).replace(/\p{Surrogate}$/u, ''));
}

/** Windows can't open a folder whose name ends in a space or a dot. */
function withSoundEnd(name: string): string {
  return name.replace(/[\s.]+$/, '');
}

function avoidWindowsReservedName(name: string): string {
  const stem = name.replace(/(?<=.)\.[^.]*$/, '');
  return WINDOWS_DEVICE.test(stem) ? `_${name}` : name;
}
