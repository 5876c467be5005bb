import { createHash } from 'node:crypto';
import { crc32, deflateSync } from 'node:zlib';
import type { Route, StandInRequest, StandInResponse } from './route';

const HOSTS = ['i.ytimg.com', 'yt3.ggpht.com', '*.hdslb.com', '*.music.126.net'];

/** An abstract picture for every address: the same one at each of the sizes that the service offers. */
export const pictureRoutes: readonly Route[] = HOSTS.map((host) => ({ method: 'GET', host, path: '/*', answer }));

function answer({ path, query }: StandInRequest): StandInResponse {
  const name = /^\/vi[^/]*\/[^/]+/.exec(path)?.[0] ?? path.replace(/@.*|=s\d.*/, '');
  const seed = createHash('md5').update(name).digest();
  // Not every video has a large picture.
  if (path.includes('maxresdefault') && seed.readUInt8(0) < 64) return { status: 404, body: 'no such size' };
  const [width, height] = sizeOf(path, query);
  return { headers: { 'content-type': 'image/png' }, body: draw(width, height, seed) };
}

function sizeOf(path: string, query: URLSearchParams): [width: number, height: number] {
  if (path.includes('maxresdefault')) return [1280, 720];
  if (path.startsWith('/vi')) return [320, 180];
  const [, width] = /@(\d+)w|=s(\d+)/.exec(path) ?? [];
  const edge = Number(width ?? query.get('param')?.split('y')[0] ?? 640);
  return path.includes('/bfs/archive/') ? [edge, Math.round(edge * 0.625)] : [edge, edge];
}

/** Rings around two points, in shades between two colours. */
function draw(width: number, height: number, seed: Buffer): Buffer {
  const [x1 = 0, y1 = 0, x2 = 0, y2 = 0] = [...seed].map((byte) => byte / 255);
  const pixels = Buffer.alloc((width + 1) * height);
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) {
      const [u, v] = [x / width, y / height];
      const waves = Math.sin(9 * Math.hypot(u - x1, v - y1)) + Math.sin(7 * Math.hypot(u - x2, v - y2));
      pixels[y * (width + 1) + x + 1] = Math.round((waves + 2) * 63);
    }
  }
  const hue = seed.readUInt16BE(4) % 360;
  const palette = Buffer.from(
    Array.from({ length: 256 }, (_, shade) => colour(hue + shade / 4, 0.55, 0.25 + (0.5 * shade) / 255)).flat(),
  );
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.set([8, 3], 8);
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', header),
    chunk('PLTE', palette),
    chunk('IDAT', deflateSync(pixels, { level: 1 })),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type), data]);
  const [length, sum] = [Buffer.alloc(4), Buffer.alloc(4)];
  length.writeUInt32BE(data.length);
  sum.writeUInt32BE(crc32(body));
  return Buffer.concat([length, body, sum]);
}

/** Hue in degrees, saturation and lightness from 0 to 1. */
function colour(hue: number, saturation: number, lightness: number): number[] {
  const strength = saturation * Math.min(lightness, 1 - lightness);
  return [0, 8, 4].map((offset) => {
    const place = (offset + hue / 30) % 12;
    return Math.round(255 * (lightness - strength * Math.max(-1, Math.min(place - 3, 9 - place, 1))));
  });
}
