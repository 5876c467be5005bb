import { expect, it } from 'vitest';
import { LyricsResult } from '../lyrics-result';
import { selectBestMatch } from './best-match';

const song = { trackName: 'Lanterns', artistName: 'Mira', durationSeconds: 200 };
const other = { trackName: 'xxxxxxxx', artistName: 'yyyy' };

it.each<[string, Partial<LyricsResult>[], string | undefined]>([
  ['a lone result, however unlike', [other], '0'],
  ['the only one of about the length', [{ duration: 221 }, { ...other, duration: 220 }], '1'],
  ['none of several that are unlike', [other, other], undefined],
  ['one without a length', [{ duration: 0 }], '0'],
  ['none without a length from LRCLIB', [{ duration: 0, source: 'lrclib' }], undefined],
  ['the nearer name, in any case', [{ trackName: 'Lantern' }, { trackName: 'LANTERNS' }], '1'],
  ['the nearer length', [{ duration: 204 }, { duration: 197 }], '1'],
  ['the one with times', [{ syncedLyrics: '' }, {}], '1'],
  ['the first of equals', [{}, {}], '0'],
])('takes %s', (_, differences, id) => {
  const results = differences.map((fields, index) =>
    LyricsResult.of({ ...song, id: String(index), source: 'netease', duration: 200, syncedLyrics: 'lrc', ...fields }),
  );
  expect(selectBestMatch(results, song)?.id).toBe(id);
});
