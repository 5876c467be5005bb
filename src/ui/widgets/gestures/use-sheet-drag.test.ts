import { expect, it } from 'vitest';
import { stopAfter } from './use-sheet-drag';

const stops = [0, 480, 760];

it.each([
  ['let go near a stop', 500, 0, 480],
  ['let go between stops', 630, 0, 760],
  ['drawn far down', 200, 0, 0],
  ['thrown down a little', 470, -1, 0],
  ['thrown down from the top', 750, -1, 480],
  ['thrown up', 500, 1, 760],
  ['thrown up at the top', 760, 1, 760],
])('%s', (_what, height, speed, stop) => {
  expect(stopAfter(height, speed, stops)).toBe(stop);
});
