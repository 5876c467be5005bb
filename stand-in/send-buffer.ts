import type { Socket } from 'node:net';
import koffi from 'koffi';

const BYTES = 32_768;
/** Linux's numbers. */
const SOL_SOCKET = 1;
const SO_SNDBUF = 7;

const setSocketOption =
  process.platform === 'linux'
    ? koffi.load(null).func('int setsockopt(int socket, int level, int name, const int *value, int size)')
    : null;

/**
 * A sender is to notice soon that nobody reads. Between two programs of one machine the system takes four megabytes
 * before it says so, and Node.js can ask for less only where packets are sent without a connection.
 */
export function keepSendBufferSmall(socket: Socket): void {
  const { _handle: handle } = socket as Socket & { _handle?: { fd: number } };
  if (handle) setSocketOption?.(handle.fd, SOL_SOCKET, SO_SNDBUF, [BYTES], Int32Array.BYTES_PER_ELEMENT);
}
