/** On a busy machine everything takes many times as long, and is right all the same. */
export const PATIENCE_MS = 60_000;
