import { expect, it } from 'vitest';
import { colorRoles } from './color-scheme';

it.each([
  ['yellow', '#f9a825', '#000000'],
  ['red', '#ba1a1a', '#ffffff'],
])('a chosen %s appears itself, under words that can be read on it', (_, chosen, words) => {
  const generated = colorRoles('light', null);
  const { primary, onPrimary, primaryContainer, error } = colorRoles('light', chosen);
  expect([primary, onPrimary, error]).toEqual([chosen, words, generated.error]);
  expect(primaryContainer).not.toBe(generated.primaryContainer);
});
