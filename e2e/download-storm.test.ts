import { expect, it } from 'vitest';
import { runDownloadStorm } from './tools/without-page/download-storm';

it('leaves whole files and nothing else, through cuts, pauses, cancels and kills of the host', async () => {
  const { finished, faults } = await runDownloadStorm(24, 2);

  expect(faults).toEqual([]);
  expect(finished).toBeGreaterThan(0);
});
