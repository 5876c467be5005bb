import type { Locator } from 'playwright-core';
import type { Qor } from '../qor';
import { until } from '../run-qor';

const MOST_PRESSES = 4;

/**
 * Presses until the station is heard, which `sound` shows. On a very busy machine no sound may come within the time
 * that QOR gives it. QOR then says so, and a person would press again.
 */
export async function playStation({ toasts }: Qor, press: () => Promise<unknown>, sound: Locator): Promise<void> {
  for (let presses = 0; presses < MOST_PRESSES; presses += 1) {
    const { length } = toasts.seen;
    await press();
    const outcome = await until(
      async () => ((await sound.isVisible()) ? 'heard' : toasts.seen.length > length && 'refused') || undefined,
      () => 'The station neither plays nor is refused',
    );
    if (outcome === 'heard') return;
  }
  throw new Error(`The station does not play: ${toasts.seen.at(-1)}`);
}
