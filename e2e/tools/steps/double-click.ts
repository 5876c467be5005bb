import type { Locator } from 'playwright-core';

/** A double click as people make it: the page answers the first half before the second comes, however busy it is. */
export async function doubleClick(target: Locator, answered: () => Promise<unknown>): Promise<void> {
  await target.hover();
  const { x, y } = await target.evaluate((element) => {
    const { left, top, width, height } = element.getBoundingClientRect();
    return { x: left + width / 2, y: top + height / 2 };
  });
  const browser = await target.page().context().newCDPSession(target.page());
  const startMs = Date.now();
  const click = async (clickCount: number, afterMs: number) => {
    const timestamp = (startMs + afterMs) / 1000;
    for (const type of ['mousePressed', 'mouseReleased'] as const) {
      await browser.send('Input.dispatchMouseEvent', { type, x, y, button: 'left', clickCount, timestamp });
    }
  };
  await click(1, 0);
  await answered();
  await click(2, 150);
}
