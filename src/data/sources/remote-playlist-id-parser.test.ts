import { expect, it } from 'vitest';
import { RemotePlaylistIdParser } from './remote-playlist-id-parser';

it.each([
  ['bilibili', 'https://space.bilibili.com/5/favlist?fid=12', '12'],
  ['bilibili', 'https://www.bilibili.com/list/ml12', '12'],
  ['youtube', 'https://www.youtube.com/watch?v=a&list=PL1', 'PL1'],
  ['youtube', 'https://www.youtube.com/playlist?list=', null],
  ['netease', 'https://music.163.com/#/playlist?id=123', '123'],
  ['netease', 'https://music.163.com/playlist/123456/', '123456'],
  ['spotify', 'https://open.spotify.com/playlist/1?id=5', null],
])('parses the %s playlist ID in %s as %s', (source, url, id) => {
  expect(RemotePlaylistIdParser.parse(source, url)).toBe(id);
});
