import type { SettingsRepository } from '../../data/repositories/settings-repository';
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
const WINDOWS_DEVICE = /^(?:con|prn|aux|nul|com[1-9]|lpt[1-9])$/i;

/** The folder below which each playlist has a folder of downloads. It may not exist yet. */
export async function getDefaultBaseDir(settings: SettingsRepository, { files, system }: Platform): Promise<string> {
  const { customDownloadDir } = await settings.get();
  if (customDownloadDir) return customDownloadDir;
  const [{ documents }, { pathSeparator }] = await Promise.all([files.folders(), system.information()]);
  return new Paths(pathSeparator).join(documents, 'QOR');
}

/** A name that serves for a file or folder everywhere; never empty. */
export function sanitizeFileName(name: string): string {
  const safe = name
    .replace(/[/\\:*?"<>|]/g, (character) => FULL_WIDTH[character] ?? '')
    .trim()
    .replace(/\.+$/, '');
  return avoidWindowsReservedName(avoidWindowsReservedName(safe).slice(0, MAXIMUM_LENGTH)) || 'untitled';
}

function avoidWindowsReservedName(name: string): string {
  const stem = name.replace(/(?<=.)\.[^.]*$/, '');
  return WINDOWS_DEVICE.test(stem) ? `_${name}` : name;
}
