import type { IncomingMessage } from 'node:http';
import { pipeline, type Readable } from 'node:stream';
import { constants, createBrotliDecompress, createGunzip, createInflate } from 'node:zlib';
import { httpFailure } from './outgoing';

/** Servers name an encoding also where nothing follows, as after a redirect, and some leave out the end. */
const LENIENT = { finishFlush: constants.Z_SYNC_FLUSH };

/** The unpacked body. Hangs up and fails with the kind "tooLarge" when it grows beyond the limit. */
export async function readWhole(message: IncomingMessage, maximumBytes: number): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of unpacked(message) as AsyncIterable<Buffer>) {
    size += chunk.length;
    if (size > maximumBytes) throw httpFailure('tooLarge', 'The answer is too large');
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

export function unpacked(message: IncomingMessage): Readable {
  const decoder = {
    gzip: () => createGunzip(LENIENT),
    'x-gzip': () => createGunzip(LENIENT),
    deflate: () => createInflate(LENIENT),
    br: () => createBrotliDecompress({ finishFlush: constants.BROTLI_OPERATION_FLUSH }),
  }[message.headers['content-encoding']?.toLowerCase() ?? ''];
  // Together they fail and end: a cut answer is no short one, and an answer that nobody reads on frees its connection.
  return decoder ? pipeline(message, decoder(), () => {}) : message;
}
