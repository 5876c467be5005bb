import { reachHost } from '../bridge';
import { BridgeTransport } from '../bridge-transport';
import type { HostPlatform } from '../platform';
import { BRIDGE_PATH, SEAT_LOST, SEAT_TAKEN, SECRET, TAKE_OVER } from '../window-seat';

export type Connection =
  | { readonly kind: 'connected'; readonly host: HostPlatform; readonly lost: Promise<ConnectionLoss> }
  | { readonly kind: 'occupied' }
  | { readonly kind: 'unreachable' };

/** "takenOver": another window plays on. "ended": the host has gone. */
type ConnectionLoss = 'takenOver' | 'ended';

/** Asks the host for the machine. Only one window has it at a time. */
export async function connectToHost({ takeOver }: { takeOver: boolean }): Promise<Connection> {
  const url = new URL(BRIDGE_PATH, location.href);
  url.protocol = 'ws:';
  url.searchParams.set(SECRET, localStorage.getItem(SECRET) ?? '');
  if (takeOver) url.searchParams.set(TAKE_OVER, '');
  const socket = new WebSocket(url);
  const closed = new Promise<CloseEvent>((resolve) => {
    socket.addEventListener('close', resolve);
  });
  const host = new Promise((resolve) => {
    socket.addEventListener('open', resolve);
  }).then(() => reachHost(transportOver(socket)));
  host.catch(() => {});
  const first = await Promise.race([host.catch(() => closed), closed]);
  if (!(first instanceof CloseEvent)) {
    const lost = closed.then(({ code }): ConnectionLoss => (code === SEAT_LOST ? 'takenOver' : 'ended'));
    return { kind: 'connected', host: first, lost };
  }
  return { kind: first.code === SEAT_TAKEN ? 'occupied' : 'unreachable' };
}

function transportOver(socket: WebSocket): BridgeTransport {
  const transport = new BridgeTransport({
    // What is sent while it closes is lost anyway, but browsers complain of it.
    send: (text) => socket.readyState === WebSocket.OPEN && socket.send(text),
    close: () => socket.close(),
  });
  socket.addEventListener('message', ({ data }: MessageEvent<string>) => transport.take(data));
  socket.addEventListener('close', () => transport.end());
  return transport;
}
