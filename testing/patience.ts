/** Generous, because a busy machine can take many times as long as an idle one. */
export const PATIENCE_MS = 60_000;
