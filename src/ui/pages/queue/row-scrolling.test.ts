import { expect, it } from 'vitest';
import { scrollTopFor } from './row-scrolling';

// Ten rows of 72 pixels are in view, the rows 10 to 19.
const view = { scrollTop: 720, height: 720 };

it.each<[string, number, number | undefined, number | null]>([
  ['whole in view', 10, 500, null],
  ['the last one in view', 19, 18, null],
  ['a neighbour below', 20, 19, 20 * 72 - 0.88 * 720],
  ['a neighbour above', 9, 10, 9 * 72],
  ['three steps on', 22, 19, 22 * 72 - 0.88 * 720],
  ['four steps on', 23, 19, 23 * 72 - 0.3 * 720],
  ['far above', 2, 15, 2 * 72 - 0.3 * 720],
  ['far below, after no other row', 500, undefined, 500 * 72 - 0.88 * 720],
])('%s', (_, index, previousIndex, scrollTop) => {
  expect(scrollTopFor(index, view, previousIndex)).toBe(scrollTop);
});

it('shows a cut row whole at its edge, however far the last one was', () => {
  const cut = { scrollTop: 730, height: 720 };
  expect(scrollTopFor(10, cut, 500)).toBe(720);
  expect(scrollTopFor(20, cut, 500)).toBeCloseTo(20 * 72 - 0.88 * 720);
});

it('never cuts the row off a low window, and leaves one alone that fills it', () => {
  expect(scrollTopFor(5, { scrollTop: 0, height: 200 })).toBe(5 * 72 - 128);
  expect(scrollTopFor(5, { scrollTop: 5 * 72 + 4, height: 80 })).toBeNull();
});
