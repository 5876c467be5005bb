/** Lets in one at a time, or as many as there are places, in the order in which they came. */
export class Turns {
  readonly #waiting: (() => void)[] = [];
  #places: number;
  #taken = 0;

  constructor(places = 1) {
    this.#places = places;
  }

  /** Whoever is in stays. */
  setPlaces(places: number): void {
    this.#places = places;
    this.#letIn();
  }

  /** Answers when the turn has come; it lasts until `end` is called. */
  async begin(): Promise<void> {
    await new Promise<void>((resolve) => {
      this.#waiting.push(resolve);
      this.#letIn();
    });
  }

  end(): void {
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
