import type { Page } from 'playwright-core';

/** Waits until pictures are there and nothing moves but what moves for ever. */
export async function untilStill(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const isPassing = ({ effect, playState }: Animation) =>
      playState === 'running' && effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY;
    let awaited: Promise<unknown>[];
    do {
      // What has just changed is drawn first, and moves then.
      await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
      const images = [...document.images].filter(({ complete }) => !complete);
      const animations = document.getAnimations().filter(isPassing);
      awaited = [...images.map((image) => image.decode()), ...animations.map(({ finished }) => finished)];
      await Promise.allSettled(awaited);
      // A change of theme has begun some frames before it moves.
    } while (awaited.length > 0 || document.documentElement.matches(':active-view-transition'));
  });
}
