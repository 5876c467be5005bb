import type { Locator } from 'playwright-core';

export interface Heard {
  /** From the press to the first sound; infinite when there was none within a minute. */
  readonly afterMs: number;
  /** All silences after the first sound together. */
  readonly silentMs: number;
}

/** Listens until the first sound, and then for as long as it is told. */
export function pressAndListen(pressed: Locator, forMs = 0): Promise<Heard> {
  return pressed.evaluate(async (element: HTMLElement, forMs) => {
    const { play } = HTMLMediaElement.prototype;
    let sounding: HTMLMediaElement | undefined;
    let position = 0;
    HTMLMediaElement.prototype.play = function () {
      // Such an element keeps the system's media controls, and is silent.
      if (!this.src.startsWith('blob:')) [sounding, position] = [this, this.currentTime];
      return play.call(this);
    };
    const listen = async () => {
      await new Promise((resolve) => setTimeout(resolve, 10));
      const before = position;
      position = sounding?.currentTime ?? 0;
      return Math.max(0, position - before) * 1000;
    };

    const pressedAt = performance.now();
    element.click();
    let heardMs = 0;
    while (heardMs === 0 && performance.now() - pressedAt < 60_000) heardMs = await listen();
    const startedAt = performance.now() - heardMs;
    while (heardMs > 0 && performance.now() - startedAt < forMs) heardMs += await listen();
    // The two clocks may differ by a moment.
    const silentMs = Math.max(0, performance.now() - startedAt - heardMs);
    HTMLMediaElement.prototype.play = play;
    return { afterMs: heardMs > 0 ? startedAt - pressedAt : Number.POSITIVE_INFINITY, silentMs };
  }, forMs);
}
