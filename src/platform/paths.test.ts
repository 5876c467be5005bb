import { expect, it } from 'vitest';
import { Paths } from './paths';

const posix = new Paths('/');
const windows = new Paths('\\');

it.each([
  [posix.join('/music', 'a', '../b', './c.m4a'), '/music/b/c.m4a'],
  [posix.join('/', '..', 'x'), '/x'],
  [posix.join('a', '..', '..', 'b'), '../b'],
  [windows.join('C:\\Music', 'a/b', '..'), 'C:\\Music\\a'],
  [windows.join('\\\\nas\\share', '..', 'x'), '\\\\nas\\share\\x'],
  [posix.folderOf('/music/a.m4a'), '/music'],
  [posix.folderOf('/music'), '/'],
  [windows.folderOf('C:\\a'), 'C:\\'],
  [posix.nameOf('/music/a.b.m4a'), 'a.b.m4a'],
  [posix.nameOf('/'), ''],
])('joins and splits paths: got %s, expected %s', (actual, expected) => {
  expect(actual).toBe(expected);
});
