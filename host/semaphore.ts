/** Limits how many tasks run at once. The others wait in the order of their arrival. */
export class Semaphore {
  readonly #waiting: (() => void)[] = [];
  #places: number;
  #taken = 0;

  constructor(places = 1) {
    this.#places = places;
  }

  /** Running tasks continue. */
  setPlaces(places: number): void {
    this.#places = places;
    this.#letIn();
  }

  /** Resolves when it is the caller's turn, which lasts until `release` is called. */
  async acquire(): Promise<void> {
    await new Promise<void>((resolve) => {
      this.#waiting.push(resolve);
      this.#letIn();
    });
  }

  release(): void {
    this.#taken -= 1;
    this.#letIn();
  }

  get hasWaiting(): boolean {
    return this.#waiting.length > 0;
  }

  #letIn(): void {
    while (this.#waiting.length > 0 && this.#taken < this.#places) {
      this.#taken += 1;
      this.#waiting.shift()?.();
    }
  }
}
