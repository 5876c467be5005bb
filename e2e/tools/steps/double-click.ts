import type { Locator } from 'playwright-core';
import { handOn } from './hand-on';

/** A double click as people make it: the page answers the first half before the second comes, however busy it is. */
export async function doubleClick(target: Locator, answered: () => Promise<unknown>): Promise<void> {
  const hand = await handOn(target);
  const click = async (clickCount: number, afterMs: number) => {
    await hand('mousePressed', afterMs, clickCount);
    await hand('mouseReleased', afterMs, clickCount);
  };
  await click(1, 0);
  await answered();
  await click(2, 150);
}
