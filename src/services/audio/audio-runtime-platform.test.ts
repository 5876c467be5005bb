import { expect, it } from 'vitest';
import { selectAudioRuntimePlatform } from './audio-runtime-platform';

it.each([
  ['Android', 'mobile'],
  ['ios', 'mobile'],
  ['linux', 'desktop'],
  ['darwin', 'desktop'],
  ['win32', 'desktop'],
  ['plan9', 'desktop'],
])('counts %s as %s', (name, platform) => {
  expect(selectAudioRuntimePlatform(name)).toBe(platform);
});
