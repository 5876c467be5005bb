import { expect, it } from 'vitest';
import { Track } from '../../../data/models/track';
import { remoteRemovalWarning } from './remote-removal-warning';

const ALONE = 'This will also remove it from the local playlist.';
const WITH_OTHERS = 'Videos are removed with all their parts, also from the local playlist.';

it.each([
  ['a song', 1, null, ALONE],
  ['all parts of a video', 2, 2, ALONE],
  ['one part of a video', 1, 2, WITH_OTHERS],
])('warns what removing %s also removes', (_, chosenCount, pageCount, warning) => {
  const video = { sourceType: 'bilibili', sourceId: 'BV1', title: 'Title', pageCount };
  const chosen = Array.from({ length: chosenCount }, (_, index) => new Track({ ...video, cid: index }));
  expect(remoteRemovalWarning(chosen)).toBe(warning);
});
