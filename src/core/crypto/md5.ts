import { md5 as digest } from '@noble/hashes/legacy.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';

/** In lower-case hexadecimal. For the signatures that the services ask for, never to protect anything. */
export function md5(text: string): string {
  return bytesToHex(digest(utf8ToBytes(text)));
}
