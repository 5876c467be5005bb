import { expect, it } from 'vitest';
import { RemotePlaylistIdParser } from './remote-playlist-id-parser';
import { SourceUrlPolicy } from './source-url-policy';

it.each([
  'localhost',
  'a.localhost.',
  '127.1',
  '2130706433',
  '0x7f.0.0.1',
  '10.0.0.1',
  '100.127.0.1',
  '169.254.169.254',
  '172.31.0.1',
  '192.168.0.1.',
  '::1',
  '[::ffff:127.0.0.1]',
  'fd12::1',
  'fe80::1',
])('knows that %s is near', (host) => {
  expect(SourceUrlPolicy.isLocalOrPrivateHost(host)).toBe(true);
});

it.each(['example.com', 'localhost.example.com', '8.8.8.8', '100.128.0.1', '172.32.0.1', '2001:db8::1', 'fec0::1'])(
  'knows that %s is far',
  (host) => {
    expect(SourceUrlPolicy.isLocalOrPrivateHost(host)).toBe(false);
  },
);

it.each([
  ['bilibili', 'https://space.bilibili.com/5/favlist?fid=12', '12'],
  ['bilibili', 'https://www.bilibili.com/list/ml12', '12'],
  ['youtube', 'https://www.youtube.com/watch?v=a&list=PL1', 'PL1'],
  ['youtube', 'https://www.youtube.com/playlist?list=', null],
  ['netease', 'https://music.163.com/#/playlist?id=123', '123'],
  ['netease', 'https://music.163.com/playlist/123456/', '123456'],
  ['spotify', 'https://open.spotify.com/playlist/1?id=5', null],
])('reads the id that %s gives %s', (source, url, id) => {
  expect(RemotePlaylistIdParser.parse(source, url)).toBe(id);
});
