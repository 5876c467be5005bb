import { RpcSession } from 'capnweb';
import type { WebSocket } from 'ws';
import { BRIDGE_LIMITS } from '../../src/platform/bridge';
import { BridgeTransport } from '../../src/platform/bridge-transport';
import { BROKEN_OFF, SEAT_LEFT } from '../../src/platform/window-seat';
import type { LentPlatform } from './lent-platform';
import { socketTransport } from './socket-transport';

/** Longer than a page looks for its host. */
const RETURNS_WITHIN_S = 30;

/**
 * The place of the one window that plays, with all that it was lent. Most browsers end their connections when the
 * machine goes to sleep: so the place is kept for a while, and the page finds everything as it was.
 */
export class Seat {
  /** Null for who will not come back. */
  readonly #pageId: string | null;
  readonly #platform: LentPlatform;
  readonly #transport = new BridgeTransport();
  #socket: WebSocket;
  #waiting: NodeJS.Timeout | undefined;
  #hasEnded = false;

  constructor(pageId: string | null, platform: LentPlatform, socket: WebSocket) {
    this.#pageId = pageId;
    this.#platform = platform;
    this.#socket = socket;
    this.#follow(socket);
    new RpcSession(this.#transport, platform, { limits: BRIDGE_LIMITS });
  }

  get isConnected(): boolean {
    return this.#socket.readyState === this.#socket.OPEN;
  }

  isKeptFor(pageId: string | null): boolean {
    return !this.#hasEnded && pageId !== null && pageId === this.#pageId;
  }

  /** The page is back, perhaps before it was missed. */
  resume(socket: WebSocket): void {
    clearInterval(this.#waiting);
    const before = this.#socket;
    this.#socket = socket;
    before.removeAllListeners('message');
    before.terminate();
    this.#follow(socket);
  }

  /** Ends all that the page left running. */
  end(code = SEAT_LEFT): void {
    if (this.#hasEnded) return;
    this.#hasEnded = true;
    clearInterval(this.#waiting);
    this.#socket.close(code);
    this.#transport.end();
    this.#platform[Symbol.dispose]();
  }

  #follow(socket: WebSocket): void {
    socketTransport(socket, this.#transport);
    socket.once('close', (code) => {
      if (socket !== this.#socket || this.#hasEnded) return;
      if (this.#pageId !== null && code === BROKEN_OFF) this.#awaitReturn();
      else this.end();
    });
  }

  /** In ticks: of a single timer, some machines count the sleep too. */
  #awaitReturn(): void {
    let seconds = 0;
    this.#waiting = setInterval(() => {
      seconds += 1;
      if (seconds === RETURNS_WITHIN_S) this.end();
    }, 1000);
  }
}
