import { expect, it } from 'vitest';
import { sanitizeFileName } from './download-paths';

it.each([
  ['AC/DC: Live?', 'AC／DC： Live？'],
  [' ends in dots... ', 'ends in dots'],
  ['NUL', '_NUL'],
  ['com3.mp3', '_com3.mp3'],
  ['null', 'null'],
  ['..', 'untitled'],
  [' ', 'untitled'],
  ['长'.repeat(300), '长'.repeat(200)],
])('makes of "%s" a name for a folder', (name, safe) => {
  expect(sanitizeFileName(name)).toBe(safe);
});
