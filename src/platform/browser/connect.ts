import { reachHost } from '../bridge';
import { BridgeTransport } from '../bridge-transport';
import type { Clock } from '../clock';
import type { HostPlatform } from '../platform';
import { BRIDGE_PATH, PAGE, RETURN, SEAT_LEFT, SEAT_LOST, SEAT_TAKEN, SECRET, TAKE_OVER } from '../window-seat';

export type Connection =
  | { readonly kind: 'connected'; readonly host: HostPlatform; untilLost(onBreak: OnBreak): Promise<ConnectionLoss> }
  | { readonly kind: 'occupied' }
  | { readonly kind: 'unreachable' };

/** "takenOver": another window plays on. "ended": the host has gone. */
type ConnectionLoss = 'takenOver' | 'ended';

/** A connection that broke off is there again, and nothing is lost; or the host was not found at once. */
type OnBreak = (isBack: boolean) => void;

interface Link {
  /** The host goes on where the link before broke off. */
  readonly answered: Promise<undefined>;
  /** With the code that tells why. */
  readonly closed: Promise<number>;
}

/** Most browsers end all connections when the machine goes to sleep, and new ones may fail until it is awake. */
const LOOKS_AGAIN_AFTER_MS = [0, 1000, 3000, 10_000];

/** Asks the host for the machine. Only one window has it at a time. */
export async function connectToHost(clock: Clock, { takeOver }: { takeOver: boolean }): Promise<Connection> {
  const transport = new BridgeTransport();
  // Not read again later: another QOR may then be at this address, which is none of this page's business.
  const page = { [SECRET]: localStorage.getItem(SECRET) ?? '', [PAGE]: crypto.randomUUID() };
  const link = openLink(transport, takeOver ? { ...page, [TAKE_OVER]: '' } : page);
  const host = await Promise.race([reachHost(transport).catch(() => link.closed), link.closed]);
  if (typeof host === 'number') return { kind: host === SEAT_TAKEN ? 'occupied' : 'unreachable' };

  const lossAfter = async ({ closed }: Link, onBreak: OnBreak): Promise<ConnectionLoss> => {
    const code = await closed;
    if (code >= SEAT_LEFT) return code === SEAT_LOST ? 'takenOver' : 'ended';
    for (const pauseMs of LOOKS_AGAIN_AFTER_MS) {
      await clock.delay(pauseMs);
      const next = openLink(transport, { ...page, [RETURN]: '' });
      const refusal = await Promise.race([next.answered, next.closed]);
      if (refusal === undefined) onBreak(true);
      if (refusal === undefined || refusal >= SEAT_LEFT) return lossAfter(next, onBreak);
      if (pauseMs === 0) onBreak(false);
    }
    return 'ended';
  };
  const untilLost = (onBreak: OnBreak) => lossAfter(link, onBreak).finally(() => transport.end());
  return { kind: 'connected', host, untilLost };
}

function openLink(transport: BridgeTransport, query: Readonly<Record<string, string>>): Link {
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
  return {
    answered: new Promise((resolve) => {
      socket.addEventListener('message', () => resolve(undefined), { once: true });
    }),
    closed: new Promise((resolve) => {
      socket.addEventListener('close', ({ code }) => resolve(code));
    }),
  };
}
