import { PlaylistDownloadInfo } from '../../../data/models/playlist-download-info';
import { Track } from '../../../data/models/track';
import type { DownloadedTrackDto } from '../../../platform/download-jobs';
import type { Platform } from '../../../platform/platform';
import { runDownloadJob } from '../download-job';

/** The tracks in one playlist's folder, read without the library: by title, the parts of a video in their order. */
export async function scanFolderForTracks({ workers, clock }: Platform, folderPath: string): Promise<Track[]> {
  const found = await runDownloadJob(workers, 'scanFolderTracks', { folderPath });
  return found.map((dto) => toTrack(dto, clock.now()));
}

/** A track that is not stored and knows just this file. */
export function toTrack({ filePath, downloadedAt, ...fields }: DownloadedTrackDto, now: Date): Track {
  const createdAt = new Date(downloadedAt);
  return new Track({
    ...fields,
    playlistInfo: [new PlaylistDownloadInfo({ downloadPath: filePath })],
    createdAt: Number.isNaN(createdAt.getTime()) ? now : createdAt,
  });
}
