import { reachHost } from '../bridge';
import { BridgeTransport } from '../bridge-transport';
import type { Clock } from '../clock';
import type { HostPlatform } from '../platform';
import {
  BRIDGE_PATH,
  BROKEN_OFF,
  PAGE,
  RETURN,
  SEAT_LEFT,
  SEAT_LOST,
  SEAT_TAKEN,
  SECRET,
  TAKE_OVER,
} from '../window-seat';

export type Connection =
  | {
      readonly kind: 'connected';
      readonly host: HostPlatform;
      /** For a connection that has broken off. Calls wait until the host is found again. */
      onBreak(listener: () => void): void;
      readonly lost: Promise<ConnectionLoss>;
    }
  | { readonly kind: 'occupied' }
  | { readonly kind: 'unreachable' };

/** "takenOver": another window plays on. "ended": the host has gone. */
type ConnectionLoss = 'takenOver' | 'ended';

/** Most browsers end all connections when the machine goes to sleep, and new ones may fail until it is awake. */
const LOOKS_AGAIN_AFTER_MS = [0, 1000, 3000, 10_000];
/** One that breaks off sooner counts as a look in vain: what is sent again may be what breaks them all. */
const HOLDS_AFTER_MS = 10_000;

/** Asks the host for the machine. Only one window has it at a time. */
export async function connectToHost(clock: Clock, { takeOver }: { takeOver: boolean }): Promise<Connection> {
  const transport = new BridgeTransport();
  // Not read again later: another QOR may then be at this address, which is none of this page's business.
  const page = { [SECRET]: localStorage.getItem(SECRET) ?? '', [PAGE]: crypto.randomUUID() };
  const firstClosed = openSocket(transport, takeOver ? { ...page, [TAKE_OVER]: '' } : page);
  const host = await Promise.race([reachHost(transport).catch(() => firstClosed), firstClosed]);
  if (typeof host === 'number') return { kind: host === SEAT_TAKEN ? 'occupied' : 'unreachable' };

  let tellOfBreak = () => {};
  const lossAfter = async (closed: Promise<number>): Promise<ConnectionLoss> => {
    const code = await closed;
    if (code !== BROKEN_OFF) return code === SEAT_LOST ? 'takenOver' : 'ended';
    for (const pauseMs of LOOKS_AGAIN_AFTER_MS) {
      tellOfBreak();
      await clock.delay(pauseMs);
      const nextClosed = openSocket(transport, { ...page, [RETURN]: '' });
      const early = await Promise.race([nextClosed, clock.delay(HOLDS_AFTER_MS)]);
      if (early !== BROKEN_OFF) return lossAfter(nextClosed);
    }
    return 'ended';
  };
  return {
    kind: 'connected',
    host,
    onBreak: (listener) => {
      tellOfBreak = listener;
    },
    lost: lossAfter(firstClosed).finally(() => transport.end()),
  };
}

/** Answers, once it is closed, with the code that tells why. */
function openSocket(transport: BridgeTransport, query: Readonly<Record<string, string>>): Promise<number> {
  const url = new URL(BRIDGE_PATH, location.href);
  url.protocol = 'ws:';
  url.search = String(new URLSearchParams(query));
  const socket = new WebSocket(url);
  socket.addEventListener('open', () =>
    transport.connect({
      // What is sent while it closes is lost anyway, but browsers complain of it.
      send: (text) => socket.readyState === WebSocket.OPEN && socket.send(text),
      close: () => socket.close(SEAT_LEFT),
    }),
  );
  socket.addEventListener('message', ({ data }: MessageEvent<string>) => transport.take(data));
  return new Promise((resolve) => {
    socket.addEventListener('close', ({ code }) => resolve(code));
  });
}
