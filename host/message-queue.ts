/** Messages that arrived before anyone asked for them. */
export class MessageQueue {
  readonly #arrived: string[] = [];
  #waiting: { resolve(message: string): void; reject(error: Error): void } | undefined;
  #end: Error | undefined;

  push(message: string): void {
    const waiting = this.#waiting;
    this.#waiting = undefined;
    if (waiting) waiting.resolve(message);
    else this.#arrived.push(message);
  }

  end(reason: Error): void {
    this.#end = reason;
    this.#waiting?.reject(reason);
  }

  next(): Promise<string> {
    const message = this.#arrived.shift();
    if (message !== undefined) return Promise.resolve(message);
    if (this.#end) return Promise.reject(this.#end);
    return new Promise((resolve, reject) => {
      this.#waiting = { resolve, reject };
    });
  }
}
