import { WordedError } from '../../../core/errors/worded-error';
import { Logger } from '../../../core/logging/logger';
import type { Database } from '../../../data/database/database';
import { watchDatabase } from '../../../data/database/database-provider';
import { PlaylistDownloadInfo } from '../../../data/models/playlist-download-info';
import { TrackIndex } from '../../../data/models/same-track';
import type { Track } from '../../../data/models/track';
import { PlaylistRepository } from '../../../data/repositories/playlist-repository';
import { TrackRepository } from '../../../data/repositories/track-repository';
import { t } from '../../../i18n/texts';
import type { DownloadedTrackDto, ScannedCategory } from '../../../platform/download-jobs';
import type { Platform } from '../../../platform/platform';
import { platformProvider } from '../../../platform-provider';
import { contentEquals } from '../../../state/content-equals';
import { provider } from '../../../state/provider';
import { runDownloadJob } from '../download-job';
import { categoryFolderName, foldedPath, isPathInsideBase, maySharePlaylistFolder, pathsOf } from '../download-paths';
import { type DownloadPathManager, downloadPathManagerProvider } from './download-path-manager';
import { toTrack } from './download-scanner';

const log = new Logger('DownloadPathSyncService');

export const downloadPathSyncServiceProvider = provider(
  'downloadPathSyncService',
  (ref) =>
    new DownloadPathSyncService(
      watchDatabase(ref),
      ref.watch(downloadPathManagerProvider),
      ref.watch(platformProvider),
    ),
);

export interface SyncOptions {
  onProgress?(foldersDone: number, foldersTotal: number): void;
}

export interface SyncResult {
  /** How many tracks had no download and have one now. */
  readonly added: number;
  /** How many have none any more. */
  readonly removed: number;
  /** How many have other ones than before. */
  readonly updated: number;
  /** The playlists' folders that were found. */
  readonly categoryPaths: readonly string[];
}

const NOTHING_FOUND: SyncResult = { added: 0, removed: 0, updated: 0, categoryPaths: [] };

interface ScannedDownload {
  readonly dto: DownloadedTrackDto;
  readonly path: string;
  readonly folderName: string;
  /** As the library writes it, which may differ on a disk that ignores case or spells letters in its own way. */
  readonly knownPath: string;
}

/** Brings what the library knows of downloads in line with the download folder. It makes no tracks. */
export class DownloadPathSyncService {
  readonly #db: Database;
  readonly #pathManager: DownloadPathManager;
  readonly #platform: Platform;

  constructor(db: Database, pathManager: DownloadPathManager, platform: Platform) {
    this.#db = db;
    this.#pathManager = pathManager;
    this.#platform = platform;
  }

  async syncLocalFiles({ onProgress }: SyncOptions = {}): Promise<SyncResult> {
    const { files, workers } = this.#platform;
    const baseDir = await this.#pathManager.getCurrentDownloadPath();
    if (baseDir === null) throw new WordedError(t.download.pathNotConfigured);
    // Its disk may be unplugged, which says nothing about the files.
    if (baseDir === '' || !(await files.folderExists(baseDir))) return NOTHING_FOUND;

    const startedAt = this.#db.now();
    const categories = await runDownloadJob(workers, 'scanAllTracks', { baseDir }, ({ foldersDone, foldersTotal }) =>
      onProgress?.(foldersDone, foldersTotal),
    );
    log.debug(`Starting sync: found ${categories.length} folders to scan`);
    const result = await this.#record(categories, startedAt);
    log.debug(`Sync complete: added ${result.added}, removed ${result.removed}`);
    return result;
  }

  async #record(categories: readonly ScannedCategory[], startedAt: Date): Promise<SyncResult> {
    const paths = await pathsOf(this.#platform);
    const unread = categories.filter((category) => 'error' in category);
    const isUnread = (path: string) =>
      unread.some(({ folderPath }) => isPathInsideBase(paths, foldedPath(path), foldedPath(folderPath)));
    const downloads = categories.flatMap(downloadsIn);
    const files = await filesByTrack(new TrackRepository(this.#db), downloads, startedAt);
    const renamed = await this.#renamedFiles([...files.keys()], downloads);
    const isKept = (path: string) => isUnread(path) || renamed.has(path);
    const playlists = await new PlaylistRepository(this.#db).getAll();
    const names = new Map(playlists.map(({ id, name }) => [id, name]));
    const outdated = new Map<number, PlaylistDownloadInfo[]>();
    for (const [track, found] of files) {
      const entries = entriesFor(withPresentNames(track.playlistInfo, names), found, isKept);
      if (!contentEquals(entries.map(String), track.playlistInfo.map(String))) outdated.set(track.id, entries);
    }

    // Others wait for this, so it reads only what is to be changed.
    return this.#db.writeTxn(async (tx) => {
      const tracks = new TrackRepository(tx);
      const stored = await tracks.getByIds([...outdated.keys()]);
      const now = tx.now();
      // One that has changed meanwhile may have a file that the scan came too early for. A time that is yet to come is
      // that of another machine, from a backup.
      const changed = stored.filter(({ updatedAt }) => updatedAt === null || updatedAt <= startedAt || updatedAt > now);
      const changes = changed.map((track) => replaceEntries(track, outdated.get(track.id) ?? track.playlistInfo));
      if (changed.length > 0) await tracks.saveAll(changed);
      const count = (kind: Change) => changes.filter((change) => change === kind).length;
      const categoryPaths = categories.map(({ folderPath }) => folderPath);
      return { added: count('Added'), removed: count('Cleared'), updated: count('Updated'), categoryPaths };
    });
  }

  /** The scan passes over a file that its owner gave another name. */
  async #renamedFiles(tracks: readonly Track[], scanned: readonly ScannedDownload[]): Promise<Set<string>> {
    const listed = new Set(scanned.map(({ path }) => foldedPath(path)));
    const paths = tracks.flatMap((track) => track.allDownloadPaths).filter((path) => !listed.has(foldedPath(path)));
    // Where QOR may not look, it couldn't play them either.
    const exist = await this.#platform.files.existing(paths).catch(() => []);
    return new Set(paths.filter((_, index) => exist[index]));
  }
}

type Change = 'Added' | 'Updated' | 'Cleared';

function replaceEntries(track: Track, entries: PlaylistDownloadInfo[]): Change {
  const change = track.hasAnyDownload ? 'Updated' : 'Added';
  track.playlistInfo = entries;
  if (!track.hasAnyDownload) {
    log.debug(`Cleared paths for track not found locally: ${track.title}`);
    return 'Cleared';
  }
  log.debug(`${change} ${track.allDownloadPaths.length} download path(s) for: ${track.title}`);
  return change;
}

function downloadsIn(category: ScannedCategory): ScannedDownload[] {
  const { folderName, folderPath } = category;
  if ('error' in category) {
    log.debug(`Error scanning folder ${folderPath}: ${category.error}`);
    return [];
  }
  return category.tracks.flatMap((dto) => {
    if (dto.sourceId !== '') return { dto, path: dto.filePath, folderName, knownPath: dto.filePath };
    log.debug(`Skipping file without valid sourceId: ${folderPath}`);
    return [];
  });
}

/** Every track that has a file or claims one, with the files that it has. */
async function filesByTrack(
  tracks: TrackRepository,
  downloads: readonly ScannedDownload[],
  now: Date,
): Promise<Map<Track, ScannedDownload[]>> {
  const claiming = await tracks.getAllTracksWithDownloads();
  const found = new Map(claiming.map((track): [Track, ScannedDownload[]] => [track, []]));
  // A file stays with the track that it was downloaded for, also when its metadata is lost.
  const owners = new Map(claiming.flatMap((track) => track.allDownloadPaths.map((path) => [path, track] as const)));
  const known = withKnownPaths(downloads, owners);
  const unclaimed = known.filter(({ knownPath }) => !owners.has(knownPath));
  const byId = new Map(claiming.map((track) => [track.id, track]));
  const candidates = await tracks.getBySourceIds(unclaimed.map(({ dto }) => dto.sourceId));
  const match = matcherAmong(candidates.map((track) => byId.get(track.id) ?? track));

  for (const download of known) {
    const track = owners.get(download.knownPath) ?? match(toTrack(download.dto, now));
    if (track) found.set(track, [...(found.get(track) ?? []), download]);
  }
  return found;
}

/** The file of a path that the library knows is the one so named, else one whose path some disks take for the same. */
function withKnownPaths(
  downloads: readonly ScannedDownload[],
  owners: ReadonlyMap<string, Track>,
): readonly ScannedDownload[] {
  const onDisk = new Set(downloads.map(({ path }) => path));
  const missing = [...owners.keys()].filter((path) => !onDisk.has(path));
  const byFoldedPath = new Map(missing.map((path) => [foldedPath(path), path]));
  return downloads.map((download) => {
    const { path } = download;
    return owners.has(path) ? download : { ...download, knownPath: byFoldedPath.get(foldedPath(path)) ?? path };
  });
}

/** A file that doesn't tell its part goes to any part of its video. */
function matcherAmong(candidates: readonly Track[]): (scanned: Track) => Track | undefined {
  const index = new TrackIndex(candidates);
  const firstParts = new Map(candidates.toReversed().map((track) => [track.groupKey, track]));
  return (scanned) =>
    index.claim(scanned) ??
    (scanned.cid === null && scanned.pageNum === null ? firstParts.get(scanned.groupKey) : undefined);
}

type Fit = (entry: PlaylistDownloadInfo, file: ScannedDownload) => boolean;

const isAtItsPath: Fit = ({ downloadPath }, { knownPath }) => downloadPath === knownPath;
const isInItsFolder: Fit = ({ playlistName }, { folderName }) => categoryFolderName(playlistName) === folderName;

/** Which file is that of a playlist's entry, the surest first. */
const FITS: readonly Fit[] = [
  (entry, file) => isInItsFolder(entry, file) && isAtItsPath(entry, file),
  isInItsFolder,
  isAtItsPath,
  ({ playlistName }, { folderName }) => maySharePlaylistFolder(playlistName, folderName),
];

/** Earlier versions renamed playlists without their entries. */
function withPresentNames(
  entries: readonly PlaylistDownloadInfo[],
  names: ReadonlyMap<number, string>,
): PlaylistDownloadInfo[] {
  return entries.map(
    (entry) => new PlaylistDownloadInfo({ ...entry, playlistName: names.get(entry.playlistId) ?? entry.playlistName }),
  );
}

/** An entry of a playlist is also the track's place in it, so it stays when its file is gone. */
function entriesFor(
  entries: readonly PlaylistDownloadInfo[],
  found: readonly ScannedDownload[],
  isKept: (path: string) => boolean,
): PlaylistDownloadInfo[] {
  const free = new Set(found);
  const places = entries.map((entry) => ({
    entry,
    downloadPath: isKept(entry.downloadPath) ? entry.downloadPath : '',
  }));
  const assign = (fits: Fit, choosing: typeof places) => {
    for (const place of choosing.filter(({ downloadPath }) => downloadPath === '')) {
      const file = [...free].find((each) => fits(place.entry, each));
      if (!file) continue;
      free.delete(file);
      place.downloadPath = file.path;
    }
  };
  const ofPlaylists = places.filter(({ entry }) => entry.playlistId > 0);
  for (const fits of FITS) assign(fits, ofPlaylists);
  assign(isAtItsPath, places);
  const kept = places
    .map(({ entry, downloadPath }) => new PlaylistDownloadInfo({ ...entry, downloadPath }))
    .filter((entry) => entry.playlistId > 0 || entry.isDownloaded);
  const loose = [...free].map(
    ({ folderName, path }) => new PlaylistDownloadInfo({ playlistName: folderName, downloadPath: path }),
  );
  return [...kept, ...loose];
}
