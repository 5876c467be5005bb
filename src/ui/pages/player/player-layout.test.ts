import { expect, it } from 'vitest';
import { resolvePlayerLayout } from './player-layout';

it.each([
  [839, 900, true, 'narrow'],
  [840, 519, true, 'narrow'],
  [840, 520, true, 'wideSplit'],
  [840, 520, false, 'wideSingle'],
])('for a window of %d × %d pixels (lyrics: %s), chooses the %s layout', (width, height, hasLyrics, mode) => {
  expect(resolvePlayerLayout({ width, height }, hasLyrics)).toBe(mode);
});
