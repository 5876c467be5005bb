import { readWhole } from '../answer-body';
import { type Answer, httpFailure } from '../outgoing';

/** YouTube needs about a megabyte for each hour. */
const MAXIMUM_BYTES = 16 * 1_048_576;
const MAXIMUM_ADDRESS_LENGTH = 4096;

export function isPlaylist({ message, url }: Answer): boolean {
  return /mpegurl/i.test(message.headers['content-type'] ?? '') || new URL(url).pathname.endsWith('.m3u8');
}

/** The playlist that the answer holds, with a name in the place of each address. */
export async function readPlaylist({ message, url }: Answer, nameOf: (address: URL) => string): Promise<string> {
  const rename = (written: string) => {
    const address = new URL(written, url);
    if (address.href.length > MAXIMUM_ADDRESS_LENGTH) throw httpFailure('tooLarge', 'An address is too long');
    return nameOf(address);
  };
  const playlist = await readWhole(message, MAXIMUM_BYTES);
  return playlist.toString().replace(/\S.*/g, (line) => {
    if (!line.startsWith('#')) return rename(line);
    return line.replace(/URI="([^"]+)"/g, (_match, address: string) => `URI="${rename(address)}"`);
  });
}
