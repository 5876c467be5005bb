import type { RpcStub } from 'capnweb';

/** How a callback of the page arrives in the host. */
type PageCallback<T> = RpcStub<(value: T) => void>;

/**
 * Sends events to a callback that the page passed, beyond the call that brought it. Every answer is awaited:
 * an answer that nobody takes stays in memory on both sides.
 */
export class PageListener<T> {
  readonly #callback: PageCallback<T>;
  #isOpen = true;

  constructor(callback: (value: T) => void) {
    this.#callback = (callback as unknown as PageCallback<T>).dup();
  }

  send(value: T): void {
    if (!this.#isOpen) return;
    const call = this.#callback as unknown as (value: T) => Promise<void>;
    // A page that has gone, or failed to listen, is no concern of who tells the news.
    call(value).then(ignore, ignore);
  }

  [Symbol.dispose](): void {
    if (!this.#isOpen) return;
    this.#isOpen = false;
    this.#callback[Symbol.dispose]();
  }
}

function ignore(): void {}
