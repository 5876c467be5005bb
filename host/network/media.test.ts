import { writeFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openTestPlatform, type TestPlatform } from '../../testing/test-platform';

const sound = Buffer.from('0123456789');
let service: Server;
let test: TestPlatform;
let base: string;

/** A service that plays only for its own site, as the real ones do. */
beforeAll(async () => {
  service = createServer((request, response) => {
    const { range, referer } = request.headers;
    if (referer !== 'https://music.example/') return response.writeHead(403).end();
    if (request.url === '/away') return response.writeHead(302, { location: '/sound' }).end();
    if (request.url === '/list.m3u8') {
      return response.end('#EXTM3U\n#EXT-X-KEY:METHOD=AES-128,URI="key"\n#EXTINF:2,\nsound\n');
    }
    if (request.url === '/cut') {
      response.writeHead(200, { 'content-length': '100' }).write('half');
      return setTimeout(() => response.destroy(), 20);
    }
    const [, from = '0'] = /bytes=(\d+)-/.exec(range ?? '') ?? [];
    const part = sound.subarray(Number(from));
    const head = { 'content-type': 'audio/mp4', 'content-length': part.length, 'accept-ranges': 'bytes' };
    if (!range) return response.writeHead(200, head).end(sound);
    return response.writeHead(206, { ...head, 'content-range': `bytes ${from}-9/10` }).end(part);
  });
  await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve));
  base = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;
  test = await openTestPlatform();
});

afterAll(async () => {
  await test.close();
  service.closeAllConnections();
  service.close();
});

async function register(path: string, headers = { referer: 'https://music.example/' }) {
  const [address] = await test.platform.media.register([{ url: base + path, headers }]);
  if (!address) throw new Error('no address');
  return address;
}

it('fetches with the registered headers, whole or in part, over redirects', async () => {
  for (const path of ['/sound', '/away']) {
    const { url } = await register(path);
    expect(await (await fetch(url)).text()).toBe('0123456789');
    const part = await fetch(url, { headers: { range: 'bytes=4-' } });
    expect([part.status, part.headers.get('content-range'), await part.text()]).toEqual([
      206,
      'bytes 4-9/10',
      '456789',
    ]);
    const head = await fetch(url, { method: 'HEAD' });
    expect([head.headers.get('content-length'), head.headers.get('content-type')]).toEqual(['10', 'audio/mp4']);
  }
});

it('tells why a medium failed', async () => {
  const refused = await register('/sound', { referer: 'none' });
  expect((await fetch(refused.url)).status).toBe(403);
  expect(await test.platform.media.failure(refused.key)).toEqual({ message: 'response code: 403', status: 403 });
  const cut = await register('/cut');
  await expect(fetch(cut.url).then((response) => response.text())).rejects.toThrow();
  expect((await test.platform.media.failure(cut.key))?.message).toMatch(/^socket/);
});

it('leads playlists through itself', async () => {
  const { url, key } = await register('/list.m3u8');
  const lines = (await (await fetch(url)).text()).split('\n');
  expect(lines[1]).not.toContain('"key"');
  const part = new URL(lines[3] ?? '', url);
  expect(await (await fetch(part)).text()).toBe('0123456789');
  await test.platform.media.release([key]);
  expect([(await fetch(url)).status, (await fetch(part)).status]).toEqual([404, 404]);
});

it('serves files of the permitted folders in ranges', async () => {
  const path = `${test.folder}/a.m4a`;
  await writeFile(path, sound);
  const [address] = await test.platform.media.register([{ path }]);
  const ask = async (range: string) => {
    const response = await fetch(address?.url ?? '', { headers: { range } });
    return [response.status, response.headers.get('content-range'), await response.text()];
  };
  expect(await ask('bytes=2-4')).toEqual([206, 'bytes 2-4/10', '234']);
  expect(await ask('bytes=-3')).toEqual([206, 'bytes 7-9/10', '789']);
  expect(await ask('bytes=10-')).toEqual([416, 'bytes */10', '']);
  await expect(test.platform.media.register([{ path: '/etc/passwd' }])).rejects.toMatchObject({ code: 'EACCES' });
});
