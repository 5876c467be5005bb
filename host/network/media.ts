import { randomBytes } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname } from 'node:path';
import { text } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { RpcTarget } from 'capnweb';
import type { Media, MediaAddress, MediaFailure, MediaSource } from '../../src/platform/media';
import type { FolderAccess } from '../storage/folder-access';
import { flvToAdts } from './flv-to-adts';
import { type Answer, asHttpFailure, type Outgoing } from './outgoing';

const CONNECT_TIMEOUT_MS = 10_000;
const RECEIVE_TIMEOUT_MS = 30_000;
const MAXIMUM_REDIRECTS = 5;

const FILE_TYPES: Readonly<Record<string, string>> = {
  '.m4a': 'audio/mp4',
  '.mp4': 'audio/mp4',
  '.aac': 'audio/aac',
  '.mp3': 'audio/mpeg',
  '.flac': 'audio/flac',
  '.ogg': 'audio/ogg',
  '.opus': 'audio/ogg',
  '.webm': 'audio/webm',
  '.wav': 'audio/wav',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.png': 'image/png',
  '.webp': 'image/webp',
  '.gif': 'image/gif',
};

const PASSED_ON = ['content-type', 'content-length', 'content-range', 'accept-ranges', 'last-modified', 'etag'];

interface Entry {
  readonly source: MediaSource;
  /** Entries for the addresses that this playlist names. */
  readonly children: Map<string, string>;
  failure: MediaFailure | null;
  hasAnswered: boolean;
}

/** Serves media under unguessable names: nothing in a request names an address or a path. */
export class MediaRelay {
  readonly #outgoing: Outgoing;
  readonly #access: FolderAccess;
  readonly #entries = new Map<string, Entry>();

  constructor(outgoing: Outgoing, access: FolderAccess) {
    this.#outgoing = outgoing;
    this.#access = access;
  }

  register(source: MediaSource): string {
    const key = randomBytes(18).toString('base64url');
    const checked = 'path' in source ? { path: this.#access.check(source.path) } : source;
    this.#entries.set(key, { source: checked, children: new Map(), failure: null, hasAnswered: false });
    return key;
  }

  failure(key: string): MediaFailure | null {
    return this.#entries.get(key)?.failure ?? null;
  }

  release(key: string): void {
    const entry = this.#entries.get(key);
    this.#entries.delete(key);
    for (const child of entry?.children.values() ?? []) this.release(child);
  }

  async serve(key: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
    const entry = this.#entries.get(key);
    if (!entry || (request.method !== 'GET' && request.method !== 'HEAD')) {
      response.writeHead(entry ? 405 : 404).end();
      return;
    }
    try {
      if ('path' in entry.source) await serveFile(entry.source.path, request, response);
      else await this.#serveAddress(entry, entry.source, request, response);
    } catch (error) {
      if (isClosedByPlayer(error)) return;
      entry.failure = failureOf(error);
      // A player that has lost its connection tries again while it plays what it has; a status ends that at once.
      if (response.headersSent || entry.hasAnswered) response.destroy();
      else response.writeHead(entry.failure.status ?? 502).end();
    }
  }

  async #serveAddress(
    entry: Entry,
    source: Extract<MediaSource, { url: string }>,
    request: IncomingMessage,
    response: ServerResponse,
  ): Promise<void> {
    const abort = new AbortController();
    response.on('close', () => abort.abort());
    const { range } = request.headers;
    const answer = await this.#outgoing.send({
      url: source.url,
      method: request.method ?? 'GET',
      headers: { ...source.headers, ...(range ? { range } : {}) },
      connectTimeoutMs: CONNECT_TIMEOUT_MS,
      receiveTimeoutMs: RECEIVE_TIMEOUT_MS,
      maximumRedirects: MAXIMUM_REDIRECTS,
      signal: abort.signal,
    });
    const status = answer.message.statusCode ?? 502;
    entry.failure = status >= 400 ? { message: `response code: ${status}`, status } : null;
    entry.hasAnswered ||= status < 400;
    // From now on silence may mean a paused player.
    answer.message.socket.setTimeout(0);

    if (status === 200 && isPlaylist(answer)) {
      const playlist = this.#rewritePlaylist(entry, source, answer.url, await text(answer.message));
      response.writeHead(200, { 'content-type': 'application/vnd.apple.mpegurl' }).end(playlist);
      return;
    }
    if (status === 200 && isFlv(answer)) {
      response.writeHead(200, { 'content-type': 'audio/aac' });
      await pipeline(answer.message, flvToAdts(), response);
      return;
    }
    const { headers } = answer.message;
    response.writeHead(
      status,
      Object.fromEntries(PASSED_ON.flatMap((name) => (headers[name] ? [[name, String(headers[name])]] : []))),
    );
    await pipeline(answer.message, response);
  }

  /** Replaces each address in an HLS playlist by one of this relay. */
  #rewritePlaylist(
    entry: Entry,
    { headers }: Extract<MediaSource, { url: string }>,
    base: string,
    playlist: string,
  ): string {
    const own = (address: string) => {
      const url = new URL(address, base).href;
      const known = entry.children.get(url) ?? this.register(headers ? { url, headers } : { url });
      entry.children.set(url, known);
      return known;
    };
    return playlist
      .split('\n')
      .map((line) =>
        line.startsWith('#')
          ? line.replace(/URI="([^"]+)"/g, (_match, address: string) => `URI="${own(address)}"`)
          : line.trim() && own(line.trim()),
      )
      .join('\n');
  }
}

/** One page's share of the relay. */
export class HostMedia extends RpcTarget implements Media {
  readonly #relay: MediaRelay;
  /** Where the page finds the relay. */
  readonly #baseUrl: string;
  readonly #keys = new Set<string>();

  constructor(relay: MediaRelay, baseUrl: string) {
    super();
    this.#relay = relay;
    this.#baseUrl = baseUrl;
  }

  async register(sources: readonly MediaSource[]): Promise<MediaAddress[]> {
    return sources.map((source) => {
      const key = this.#relay.register(source);
      this.#keys.add(key);
      return { key, url: this.#baseUrl + key };
    });
  }

  async failure(key: string): Promise<MediaFailure | null> {
    return this.#relay.failure(key);
  }

  async release(keys: readonly string[]): Promise<void> {
    for (const key of keys) {
      this.#relay.release(key);
      this.#keys.delete(key);
    }
  }

  [Symbol.dispose](): void {
    for (const key of this.#keys) this.#relay.release(key);
    this.#keys.clear();
  }
}

function isPlaylist({ message, url }: Answer): boolean {
  return /mpegurl/i.test(message.headers['content-type'] ?? '') || new URL(url).pathname.endsWith('.m3u8');
}

function isFlv({ message, url }: Answer): boolean {
  return /x-flv/i.test(message.headers['content-type'] ?? '') || new URL(url).pathname.endsWith('.flv');
}

async function serveFile(path: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const { size } = await stat(path);
  const type = FILE_TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream';
  const range = /^bytes=(\d*)-(\d*)$/.exec(request.headers.range ?? '');
  const [start, end] = range ? bounds(range, size) : [0, size - 1];
  if (range && start > end) {
    response.writeHead(416, { 'content-range': `bytes */${size}` }).end();
    return;
  }
  response.writeHead(range ? 206 : 200, {
    'content-type': type,
    'content-length': end - start + 1,
    'accept-ranges': 'bytes',
    ...(range ? { 'content-range': `bytes ${start}-${end}/${size}` } : {}),
  });
  if (request.method === 'HEAD' || size === 0) response.end();
  else await pipeline(createReadStream(path, { start, end }), response);
}

/** "bytes=5-9", "bytes=5-" or, for the last ones, "bytes=-5". */
function bounds([, from, to]: RegExpExecArray, size: number): [number, number] {
  if (!from) return [Math.max(0, size - Number(to)), size - 1];
  return [Number(from), to ? Math.min(Number(to), size - 1) : size - 1];
}

/** Players close connections whenever they have enough: no failure of the medium. */
function isClosedByPlayer(error: unknown): boolean {
  const { name, code, kind } = error as NodeJS.ErrnoException & { kind?: string };
  return code === 'ERR_STREAM_PREMATURE_CLOSE' || name === 'AbortError' || kind === 'cancelled';
}

function failureOf(error: unknown): MediaFailure {
  if ((error as NodeJS.ErrnoException).code === 'ENOENT') return { message: 'response code: 404', status: 404 };
  const failure = asHttpFailure(error);
  const isLate = failure.kind === 'connectTimeout' || failure.kind === 'receiveTimeout';
  return { message: isLate ? 'timeout' : `socket: ${failure.message}` };
}
