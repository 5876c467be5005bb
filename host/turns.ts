/** Lets in one at a time, or as many as there are places, in the order in which they came. */
export class Turns {
  readonly #waiting: (() => void)[] = [];
  #freePlaces: number;

  constructor(places = 1) {
    this.#freePlaces = places;
  }

  /** Answers when the turn has come; it lasts until `end` is called. */
  async begin(): Promise<void> {
    if (this.#freePlaces > 0) this.#freePlaces -= 1;
    else await new Promise<void>((resolve) => this.#waiting.push(resolve));
  }

  end(): void {
    const next = this.#waiting.shift();
    if (next) next();
    else this.#freePlaces += 1;
  }

  get hasWaiting(): boolean {
    return this.#waiting.length > 0;
  }
}
