import { UpdateIntegrityException } from './update-integrity-exception';

/** The installer for any processor. */
export const UNIVERSAL = 'universal';

/** A release that is newer than what runs. */
export interface UpdateInfo {
  /** As published, with its "v". */
  readonly tagName: string;
  /** The release notes, in Markdown. */
  readonly body: string;
  readonly htmlUrl: string | null;
  /** Null where no packages can be installed. */
  readonly deviceAbi: string | null;
  /** Null when no installer fits the device. */
  readonly selectedAsset: UpdateAssetSelection | null;
}

export interface UpdateAssetSelection {
  readonly url: string;
  /** Built from the tag, which came from the network: no name for a file on the disk. */
  readonly fileName: string;
  readonly size: number | null;
  /** Null when the release has no checksum list. */
  readonly sha256: string | null;
}

export interface ReleaseAsset {
  readonly name: string;
  readonly url: string;
  readonly size: number | null;
}

export type Apks = ReadonlyMap<string, Pick<ReleaseAsset, 'url' | 'size'>>;

/** The Android installers by their processor. */
export function apksOf(assets: readonly ReleaseAsset[]): Apks {
  const apks = new Map<string, Pick<ReleaseAsset, 'url' | 'size'>>();
  for (const { name, url, size } of assets) {
    if (!name.endsWith('.apk')) continue;
    const abi = /qor-.+-android-(.+)\.apk$/.exec(name)?.[1] ?? UNIVERSAL;
    apks.set(abi, { url, size: size ?? apks.get(abi)?.size ?? null });
  }
  return apks;
}

/** The installer for this processor, else the one for any. Fails when a checksum list leaves it out. */
export function selectAsset(
  deviceAbi: string,
  tagName: string,
  apks: Apks,
  sha256ByFileName: ReadonlyMap<string, string> | null,
): UpdateAssetSelection | null {
  const abi = apks.has(deviceAbi) ? deviceAbi : UNIVERSAL;
  const apk = apks.get(abi);
  if (!apk) return null;
  const fileName = `qor-${tagName}-android-${abi}.apk`;
  const sha256 = sha256ByFileName?.get(fileName) ?? null;
  if (sha256ByFileName && !sha256) throw missingChecksum(fileName);
  return { ...apk, fileName, sha256 };
}

export function missingChecksum(fileName: string): UpdateIntegrityException {
  return new UpdateIntegrityException(`Update checksum missing for ${fileName}`);
}

/** Reads what `sha256sum` writes. */
export function parseSha256Manifest(text: string): Map<string, string> {
  if (text === '') throw new UpdateIntegrityException('Update checksum manifest is empty');
  const sha256ByFileName = new Map<string, string>();
  for (const line of text.split(/\r?\n/)) {
    const [, sha256, path] = /^([a-fA-F0-9]{64})\s+\*?(.+)$/.exec(line.trim()) ?? [];
    if (sha256 && path) sha256ByFileName.set(path.trim().replace(/.*\//, ''), sha256.toLowerCase());
  }
  if (sha256ByFileName.size === 0) throw new UpdateIntegrityException('Update checksum manifest has no valid entries');
  return sha256ByFileName;
}

/** By the first three parts, of which one that is no plain integer ("1-beta") counts as 0. */
export function isNewerVersion(current: string, latest: string): boolean {
  const partOf = (version: string, index: number) => Number(/^\d+$/.exec(version.split('.')[index] ?? '')?.[0] ?? 0);
  const steps = [0, 1, 2].map((index) => partOf(latest, index) - partOf(current, index));
  return (steps.find((step) => step !== 0) ?? 0) > 0;
}
