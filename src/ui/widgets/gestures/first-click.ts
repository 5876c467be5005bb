import type { MouseEvent } from 'react';

/** Most double clicks take less, and looking at what came up takes longer. */
const DOUBLE_CLICK_MS = 300;

let lastMs = Number.NEGATIVE_INFINITY;

/**
 * For a button that takes its row out of a list: the next row's button comes up under the mouse, and the second half of
 * a double click is not meant for that one.
 */
export function isFirstClick({ detail, timeStamp }: MouseEvent): boolean {
  if (detail > 1 && timeStamp - lastMs < DOUBLE_CLICK_MS) return false;
  lastMs = timeStamp;
  return true;
}
