import type { RpcTransport } from 'capnweb';

/** What both ends have in common: the browser's socket, the host's, and a pair of ends in a test. */
export interface Wire {
  send(text: string): void;
  close(): void;
}

/** A call, the wish for its answer and the release of the answer before come a few promises apart. */
const TURNS_OF_A_CALL = 8;

/**
 * Carries the messages of the bridge. A call takes several of them; those of one moment travel together, which saves
 * about half of its time.
 */
export class BridgeTransport implements RpcTransport {
  readonly #wire: Wire;
  readonly #arrived: string[] = [];
  #leaving: string[] = [];
  #waiting: { resolve(message: string): void; reject(error: Error): void } | undefined;
  #end: Error | undefined;

  constructor(wire: Wire) {
    this.#wire = wire;
  }

  send(message: string): void {
    this.#leaving.push(message);
    if (this.#leaving.length === 1) void this.#flushSoon();
  }

  receive(): Promise<string> {
    const message = this.#arrived.shift();
    if (message !== undefined) return Promise.resolve(message);
    if (this.#end) return Promise.reject(this.#end);
    return new Promise((resolve, reject) => {
      this.#waiting = { resolve, reject };
    });
  }

  abort(): void {
    this.#flush();
    this.#wire.close();
  }

  /** The other end has sent this text. */
  take(text: string): void {
    // JSON texts hold no line breaks. One by one, for a function takes only so many arguments.
    for (const message of text.split('\n')) this.#arrived.push(message);
    const waiting = this.#waiting;
    this.#waiting = undefined;
    waiting?.resolve(this.#arrived.shift() as string);
  }

  /** The other end has gone. */
  end(): void {
    this.#end = new Error('The connection between the window and QOR was closed');
    this.#waiting?.reject(this.#end);
  }

  async #flushSoon(): Promise<void> {
    for (let turn = 0; turn < TURNS_OF_A_CALL; turn += 1) await null;
    this.#flush();
  }

  #flush(): void {
    if (this.#leaving.length === 0) return;
    this.#wire.send(this.#leaving.join('\n'));
    this.#leaving = [];
  }
}
