import { isSongGone } from '../../../core/errors/user-message';
import { Logger } from '../../../core/logging/logger';
import type { Track } from '../../../data/models/track';
import { tracksOfVideo, type VideoPage } from '../../../data/models/video-detail';
import type { Clock } from '../../../platform/clock';

const log = new Logger('ImportService');

const PAUSE_MS = 100;

export interface PartsLookup {
  readonly clock: Clock;
  getVideoPages(video: Track): Promise<VideoPage[]>;
  /** Before each video of several parts. What it throws ends the expansion. */
  onProgress(current: number, total: number): void;
}

export interface Expansion {
  readonly tracks: readonly Track[];
  /** How many parts the service kept back. Their videos have stayed one track. */
  readonly missingCount: number;
}

/** One track for each part of a video. A video that turns out to be gone has none. */
export async function expandMultiPageVideos(videos: readonly Track[], lookup: PartsLookup): Promise<Expansion> {
  const total = videos.filter((video) => video.isPartOfMultiPage).length;
  const tracks: Track[] = [];
  let current = 0;
  let missingCount = 0;
  for (const video of videos) {
    if (!video.isPartOfMultiPage) {
      video.pageNum = 1;
      tracks.push(video);
      continue;
    }
    current += 1;
    lookup.onProgress(current, total);
    const pages = await findPages(video, lookup);
    if (!pages) continue;
    if (pages.length === 0) missingCount += (video.pageCount ?? 0) - 1;
    tracks.push(...tracksOfVideo(video, pages));
  }
  return { tracks, missingCount };
}

/** Null for a video that is gone. */
async function findPages(video: Track, lookup: PartsLookup): Promise<readonly VideoPage[] | null> {
  try {
    const pages = await lookup.getVideoPages(video);
    await lookup.clock.delay(PAUSE_MS);
    return pages;
  } catch (error) {
    log.warning(`No parts for video ${video.sourceId}: ${error}`);
    return isSongGone(error) ? null : [];
  }
}
