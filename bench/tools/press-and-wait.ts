import type { Locator } from 'playwright-core';

/** Elements by their selector, and what one of them is to say. */
export interface Sign {
  readonly selector: string;
  readonly text?: string;
}

/** The milliseconds from a press until the sign shows. Fails where it shows before, for that would measure nothing. */
export function pressAndWait(pressed: Locator, sign: Sign): Promise<number> {
  return pressed.evaluate(async (element: HTMLElement, { selector, text = '' }) => {
    const isShown = () =>
      Array.from(document.querySelectorAll(selector)).some(
        (found) => found.textContent.includes(text) && found.checkVisibility({ visibilityProperty: true }),
      );
    if (isShown()) throw new Error(`"${selector}" shows "${text}" before the press`);
    const start = performance.now();
    element.click();
    while (!isShown()) await new Promise(requestAnimationFrame);
    return performance.now() - start;
  }, sign);
}
