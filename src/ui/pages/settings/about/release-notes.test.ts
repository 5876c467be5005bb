import { expect, it } from 'vitest';
import { plainTextReleaseNotes } from './release-notes';

it.each([
  ['## Fixes\r\n\r\n- A **bold** one\r\n\r\n\r\n\r\n  * Some `code`\r\n\r\n', 'Fixes\n\n• A bold one\n\n  • Some code'],
  ['\n \n****\n', ''],
  ['#Tight\n####### Seven\n*one* [link](x)', '#Tight\n####### Seven\n*one* [link](x)'],
])('converts the Markdown %j to %j', (markdown, plain) => {
  expect(plainTextReleaseNotes(markdown)).toBe(plain);
});
