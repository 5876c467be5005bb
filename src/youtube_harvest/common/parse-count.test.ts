import { expect, it } from 'vitest';
import { parseCount } from './parse-count';

it.each([
  ['1,234 views', 1234],
  ['1.2K', 1200],
  ['3m views', 3_000_000],
  ['12 more videos', 12],
  ['No views', null],
])('reads the count in "%s", if any', (text, count) => {
  expect(parseCount(text)).toBe(count);
});
