import type { PlaybackEndReason } from './playback-end-reason';

/** Stated lengths are rounded, and files end a little before or after them. */
const TOLERANCE_MS = 1500;

/** Whether a medium that came to its end was played whole. */
export function completionReason(atMs: number, durationMs: number | null): PlaybackEndReason {
  if (durationMs === null || durationMs < 1) return { type: 'EndedPrematurely', atMs, expectedMs: null };
  if (durationMs - atMs <= TOLERANCE_MS) return { type: 'EndedNaturally' };
  return { type: 'EndedPrematurely', atMs, expectedMs: durationMs };
}
