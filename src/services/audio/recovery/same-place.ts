const SPAN_MS = 1500;

/** Whether a track that broke down before, and does so again, made no progress in between. */
export function isSamePlace(beforeMs: number | null, nowMs: number): boolean {
  return beforeMs !== null && Math.abs(nowMs - beforeMs) <= SPAN_MS;
}
