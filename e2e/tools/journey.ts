import { expect, test } from 'vitest';
import { Qor } from './qor';

/** A journey gets a QOR of its own, whose library is empty. */
export const it = test.extend<{ qor: Qor }>({
  // biome-ignore lint/correctness/noEmptyPattern: vitest reads there which fixtures this one needs
  qor: async ({}, use) => {
    const qor = await Qor.prepare();
    try {
      await use(qor);
      expect(qor.uncaughtErrors).toEqual([]);
    } finally {
      await qor.dispose();
    }
  },
});
