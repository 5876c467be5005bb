import type { Clock, Timer } from '../clock';
import type { ClockCommand } from './clock-worker';

export class BrowserClock implements Clock {
  readonly #worker = new Worker(new URL('./clock-worker.ts', import.meta.url), { type: 'module' });
  readonly #callbacks = new Map<number, { readonly ring: () => void; readonly repeats: boolean }>();
  #count = 0;

  constructor() {
    this.#worker.onmessage = ({ data: id }: MessageEvent<number>) => {
      const callback = this.#callbacks.get(id);
      if (callback && !callback.repeats) this.#callbacks.delete(id);
      callback?.ring();
    };
  }

  now(): Date {
    return new Date();
  }

  elapsedMs(): number {
    return performance.now();
  }

  after(delayMs: number, callback: () => void): Timer {
    return this.#start('after', delayMs, callback);
  }

  every(periodMs: number, callback: () => void): Timer {
    if (!(periodMs > 0)) throw new RangeError(`The period must be positive, not ${periodMs} ms`);
    return this.#start('every', periodMs, callback);
  }

  delay(delayMs: number): Promise<void> {
    return new Promise((resolve) => {
      this.after(delayMs, resolve);
    });
  }

  #start(kind: 'after' | 'every', ms: number, ring: () => void): Timer {
    this.#count += 1;
    const id = this.#count;
    this.#callbacks.set(id, { ring, repeats: kind === 'every' });
    this.#tell({ kind, id, ms });
    return {
      cancel: () => {
        if (this.#callbacks.delete(id)) this.#tell({ kind: 'cancel', id });
      },
    };
  }

  #tell(command: ClockCommand): void {
    this.#worker.postMessage(command);
  }
}
