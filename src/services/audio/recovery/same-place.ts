const SPAN_MS = 1500;

/** Whether two positions are only a moment apart, as when a track keeps failing at the same point. */
export function isSamePlace(beforeMs: number | null, nowMs: number): boolean {
  return beforeMs !== null && Math.abs(nowMs - beforeMs) <= SPAN_MS;
}
