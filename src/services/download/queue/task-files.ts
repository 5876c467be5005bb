import * as v from 'valibot';
import { Logger } from '../../../core/logging/logger';
import type { DownloadTask } from '../../../data/models/download-task';
import { isSameTrack } from '../../../data/models/same-track';
import type { Track } from '../../../data/models/track';
import type { SettingsRepository } from '../../../data/repositories/settings-repository';
import { metadataPathOf, playlistFolderOf } from '../../../platform/download-layout';
import type { Platform } from '../../../platform/platform';
import { runDownloadJob } from '../download-job';
import { computeDownloadPath, getDefaultBaseDir, isPathInsideBase, pathsOf } from '../download-paths';
import type { DownloadPathMaintenanceService } from '../folder/download-path-maintenance-service';

const log = new Logger('DownloadService');

const ownerSchema = v.object({
  sourceType: v.string(),
  sourceId: v.string(),
  cid: v.nullish(v.number(), null),
  pageNum: v.nullish(v.number(), null),
});

const DELETE_ATTEMPTS = 10;
const DELETE_RETRY_DELAY_MS = 50;

/** The files of unfinished tasks. Nothing is replaced or deleted here that a task has not written itself. */
export class TaskFiles {
  readonly #platform: Platform;
  readonly #settings: SettingsRepository;
  readonly #maintenance: DownloadPathMaintenanceService;

  constructor(platform: Platform, settings: SettingsRepository, maintenance: DownloadPathMaintenanceService) {
    this.#platform = platform;
    this.#settings = settings;
    this.#maintenance = maintenance;
  }

  /** Tells where the audio of each of the tracks goes, under the download folder of this moment. */
  async destinations(playlistName: string | null, tracks: readonly Track[]): Promise<(track: Track) => string> {
    const { paths, baseDir } = await this.#place();
    const pathOf = (track: Track, namesTaken = 0) =>
      computeDownloadPath(paths, baseDir, playlistName, track, namesTaken);
    const parts = tracks.filter(({ cid }) => cid !== null);
    // Where QOR may not look, it may not write either, and the download itself tells so.
    const exist = await this.#platform.files.existing(parts.map((track) => pathOf(track))).catch(() => []);
    const ownPaths = new Map<Track, string>();
    for (const track of parts.filter((_, index) => exist[index])) {
      let namesTaken = 0;
      while (await this.#isOfOtherPart(pathOf(track, namesTaken), track)) namesTaken += 1;
      ownPaths.set(track, pathOf(track, namesTaken));
    }
    return (track) => ownPaths.get(track) ?? pathOf(track);
  }

  /** What was begun keeps its name when the track gets another one, until the playlist has another folder. */
  async destinationOf({ playlistName, savePath, tempFilePath }: DownloadTask, track: Track): Promise<string> {
    const destination = (await this.destinations(playlistName, [track]))(track);
    const isBegun = savePath !== null && tempFilePath !== null;
    return isBegun && playlistFolderOf(savePath) === playlistFolderOf(destination) ? savePath : destination;
  }

  /** Null when there is no such file. */
  async sizeOf(path: string): Promise<number | null> {
    const { files } = this.#platform;
    return (await files.exists(path)) ? files.size(path) : null;
  }

  /** Whether a download of this very track lies there, as one that has outlived its playlist does. */
  async isDownloadOf(track: Track, audioPath: string): Promise<boolean> {
    if (!(await this.sizeOf(audioPath))) return false;
    const owner = await this.#ownerOf(audioPath);
    return owner !== null && isSameTrack(owner, track);
  }

  /** An empty file, by which the folder is seen to be in use. */
  async beginAnew(tempPath: string): Promise<void> {
    const { files } = this.#platform;
    await files.createFolder((await pathsOf(this.#platform)).folderOf(tempPath));
    await files.delete(tempPath);
    await files.createExclusive(tempPath);
  }

  /** Gives the audio its final name. False when another file has that, which stays as it is. */
  async promoteWithoutReplacing(tempPath: string, savePath: string): Promise<boolean> {
    const { files } = this.#platform;
    try {
      // Unlike a renaming it replaces nothing, and unlike a copy it is never half done.
      await files.hardLink(tempPath, savePath);
      return true;
    } catch (error) {
      log.debug(`Can't link ${savePath}: ${error}`);
    }
    // The file systems of memory cards know no links.
    if (!(await files.createExclusive(savePath))) return false;
    try {
      await files.rename(tempPath, savePath);
      return true;
    } catch (error) {
      await files.delete(savePath);
      throw error;
    }
  }

  /** Whether the task had put its audio in place when it was cut off, by a cancel or by the end of the program. */
  async isPromoted({ savePath, tempFilePath, progress, downloadedBytes }: DownloadTask): Promise<boolean> {
    if (savePath === null || tempFilePath === null || progress < 1) return false;
    return (await this.sizeOf(savePath)) === downloadedBytes;
  }

  /** What these tasks have written below the download folder, but for downloads. Failures are only logged. */
  deleteTaskFiles(tasks: readonly DownloadTask[]): Promise<void> {
    return this.#deleteFiles(tasks, (task) => this.#deletePromoted(task));
  }

  /** Audio that is whole stays where it is, as that of completed tasks does. */
  deleteBeginnings(tasks: readonly DownloadTask[]): Promise<void> {
    return this.#deleteFiles(tasks, async () => {});
  }

  deleteFile(path: string): Promise<void> {
    return this.#retryDelete(`delete download file ${path}`, () => this.#platform.files.delete(path));
  }

  /** The temporary files whose names none of these tasks uses. */
  async cleanupOrphanedDownloadingFiles(tasks: readonly DownloadTask[]): Promise<void> {
    const { files, workers } = this.#platform;
    try {
      const { paths, baseDir } = await this.#place();
      if (!(await files.folderExists(baseDir))) return;
      const namesInUse = tasks.flatMap(({ tempFilePath }) => (tempFilePath ? paths.nameOf(tempFilePath) : []));
      const count = await runDownloadJob(workers, 'deleteStrayFiles', { baseDir, namesInUse });
      if (count > 0) log.debug(`Cleaned up ${count} orphaned .downloading file(s) at startup`);
    } catch (error) {
      log.warning(`Failed to scan orphaned .downloading files at startup: ${error}`);
    }
  }

  async #deleteFiles(
    tasks: readonly DownloadTask[],
    deleteAudio: (task: DownloadTask) => Promise<void>,
  ): Promise<void> {
    const { files } = this.#platform;
    const { paths, baseDir } = await this.#place();
    for (const task of tasks) {
      const { id, tempFilePath } = task;
      if (tempFilePath === null) continue;
      if (!isPathInsideBase(paths, tempFilePath, baseDir)) {
        log.warning(`Skipped deleting task file outside download base: ${tempFilePath}`);
        continue;
      }
      await this.deleteFile(tempFilePath);
      await this.#retryDelete(`delete download directory for task ${id}`, async () => {
        await deleteAudio(task);
        await files.deleteFolderIfEmpty(paths.folderOf(tempFilePath));
      });
    }
  }

  async #deletePromoted(task: DownloadTask): Promise<void> {
    const { savePath } = task;
    if (savePath === null || !(await this.isPromoted(task))) return;
    // The library may have found it before the task was finished.
    if (!(await this.#maintenance.isDownload(savePath))) await this.#maintenance.deleteAudioFiles([savePath]);
  }

  /** Parts get other numbers when the uploader adds one, and their files keep their names. */
  async #isOfOtherPart(audioPath: string, { cid }: Track): Promise<boolean> {
    if (!(await this.#platform.files.exists(audioPath))) return false;
    const owner = await this.#ownerOf(audioPath);
    return owner !== null && owner.cid !== null && owner.cid !== cid;
  }

  /** As the metadata beside the audio tells. */
  async #ownerOf(audioPath: string): Promise<v.InferOutput<typeof ownerSchema> | null> {
    try {
      return v.parse(ownerSchema, JSON.parse(await this.#platform.files.readText(metadataPathOf(audioPath))));
    } catch {
      return null;
    }
  }

  async #place() {
    const platform = this.#platform;
    const [paths, baseDir] = await Promise.all([pathsOf(platform), getDefaultBaseDir(this.#settings, platform)]);
    return { paths, baseDir };
  }

  /** A file that was just closed may be held for a moment more, as by a virus scanner. */
  async #retryDelete(description: string, action: () => Promise<unknown>): Promise<void> {
    for (let attempt = 1; ; attempt += 1) {
      try {
        await action();
        return;
      } catch (error) {
        const isOfFileSystem = error instanceof Error && 'syscall' in error;
        if (!isOfFileSystem || attempt === DELETE_ATTEMPTS) return log.debug(`Failed to ${description}: ${error}`);
        await this.#platform.clock.delay(DELETE_RETRY_DELAY_MS);
      }
    }
  }
}
