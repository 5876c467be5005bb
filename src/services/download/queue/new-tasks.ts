import { Logger } from '../../../core/logging/logger';
import { DownloadTask } from '../../../data/models/download-task';
import type { Playlist } from '../../../data/models/playlist';
import type { Track } from '../../../data/models/track';
import type { DownloadRunParts } from './download-run';

const log = new Logger('DownloadService');

export interface DownloadBatchAddSummary {
  readonly added: number;
  readonly skippedDownloaded: number;
  /** Those that have a task already. */
  readonly skippedExisting: number;
}

type Parts = Pick<DownloadRunParts, 'downloads' | 'taskFiles' | 'platform'>;

/** Stores a task, behind all others, for each track that has neither a file nor a task for this playlist. */
export async function addTasks(
  parts: Parts,
  tracks: readonly Track[],
  { id: playlistId, name: playlistName }: Playlist,
): Promise<DownloadBatchAddSummary> {
  const { downloads, taskFiles, platform } = parts;
  log.debug(`Adding ${tracks.length} download task(s) for playlist: ${playlistName}`);
  const missing = tracks.filter((track) => !track.isDownloadedForPlaylist(playlistId, playlistName));
  const destinationOf = await taskFiles.destinations(playlistName, missing);
  const wanted = missing.map((track) => ({ trackId: track.id, savePath: destinationOf(track) }));
  const taken = await takenPaths(
    parts,
    wanted.map(({ savePath }) => savePath),
  );
  // Their paths may be those of an earlier download folder.
  const unfinished = (await downloads.getAllTasks()).filter(
    (task) => task.playlistId === playlistId && !task.isCompleted,
  );
  const queuedTrackIds = new Set(unfinished.map(({ trackId }) => trackId));
  const firstPriority = await downloads.getNextPriority();
  const createdAt = platform.clock.now();

  const tasks: DownloadTask[] = [];
  for (const { trackId, savePath } of wanted) {
    if (taken.has(savePath) || queuedTrackIds.has(trackId)) {
      log.debug(`Download task already exists for path: ${savePath}`);
      continue;
    }
    taken.add(savePath);
    const priority = firstPriority + tasks.length;
    tasks.push(new DownloadTask({ trackId, playlistId, playlistName, savePath, priority, createdAt }));
  }
  if (tasks.length > 0) await downloads.saveTasks(tasks);

  const skippedDownloaded = tracks.length - wanted.length;
  const skippedExisting = wanted.length - tasks.length;
  log.debug(
    `Added ${tasks.length} new task(s), skipped ${skippedDownloaded} downloaded and ${skippedExisting} existing ` +
      `task(s) for playlist: ${playlistName}`,
  );
  return { added: tasks.length, skippedDownloaded, skippedExisting };
}

/** A completed task whose file was deleted since stands in nobody's way. */
async function takenPaths({ downloads, platform }: Parts, paths: readonly string[]): Promise<Set<string>> {
  const tasks = await downloads.getTasksBySavePaths(paths);
  const exist = await platform.files.existing([...tasks.keys()]);
  return new Set([...tasks].flatMap(([path, task], index) => (task.isCompleted && !exist[index] ? [] : path)));
}
