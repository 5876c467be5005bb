import { TrackIndex } from '../../data/models/same-track';
import { SourceIds } from '../../data/models/source-ids';
import type { Track } from '../../data/models/track';
import { tracksOfVideo, type VideoPage } from '../../data/models/video-detail';
import { SourceApiException } from '../../data/sources/source-api-exception';

/** Which of the videos is being asked for. Null once that is over. */
export type PartsProgress = { readonly current: number; readonly total: number } | null;

export interface PartsLookup {
  readonly findParts: (video: Track) => Promise<readonly VideoPage[]>;
  readonly onProgress?: (progress: PartsProgress) => void;
  /** Ends the lookup before its next video. */
  readonly signal?: AbortSignal;
}

/** Whether a track is a video as it was found. What the library or the history gives, stands for one part. */
export function mayHaveParts({ sourceType, viewCount, cid, pageCount }: Track): boolean {
  return sourceType === SourceIds.bilibili && viewCount !== null && cid === null && pageCount !== 1;
}

/**
 * Has found videos stand for all of their parts. A service that is asked for many at once refuses, so they are asked for
 * one after the other, and no more after a failure that concerns all. A video whose parts can't be had stays, and plays
 * its first one.
 */
export async function withAllParts(
  tracks: readonly Track[],
  { findParts, onProgress, signal }: PartsLookup,
): Promise<{ readonly tracks: readonly Track[]; readonly failure?: unknown }> {
  const videos = tracks.filter(mayHaveParts);
  const partsOf = new Map<Track, readonly VideoPage[]>();
  let failure: unknown;
  try {
    for (const video of videos) {
      signal?.throwIfAborted();
      onProgress?.({ current: partsOf.size + 1, total: videos.length });
      partsOf.set(video, await findParts(video).catch(noneIfRefused));
    }
  } catch (error) {
    failure = error;
  }
  onProgress?.(null);
  const parts = tracks.flatMap((track) => tracksOfVideo(track, partsOf.get(track) ?? []));
  return { tracks: TrackIndex.ofUnique(parts).tracks, failure };
}

function noneIfRefused(error: unknown): readonly VideoPage[] {
  if (error instanceof SourceApiException && error.concernsTrack) return [];
  throw error;
}
