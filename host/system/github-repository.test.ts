import { expect, it } from 'vitest';
import { repositoryOf } from './github-repository';

it.each([
  ['some-one/qor', 'some-one/qor'],
  ['github:some-one/qor.js', 'some-one/qor.js'],
  [{ url: 'git+https://github.com/some-one/qor.git' }, 'some-one/qor'],
  [{ url: 'git@github.com:some-one/qor.git' }, 'some-one/qor'],
  ['gitlab:some-one/qor', null],
  ['https://example.com/some-one/qor', null],
  [undefined, null],
])('reads the repository %j as %s', (repository, expected) => {
  expect(repositoryOf({ name: 'qor', repository })).toBe(expected);
});
