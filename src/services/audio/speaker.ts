import type { Clock, Timer } from '../../platform/clock';

/** The device is let go when nothing has played for this long. */
const RESTS_AFTER_MS = 10_000;

/**
 * Where the sound of all elements leaves the page. An element of its own reaches the device up to a tenth of a
 * second after its start, and nobody knows how much; through one output, what starts together sounds together.
 */
export class Speaker {
  readonly #clock: Clock;
  readonly #context: AudioContext;
  readonly #output: AudioNode;
  #resting: Timer | null = null;

  constructor(clock: Clock, context = new AudioContext(), output: AudioNode = context.destination) {
    this.#clock = clock;
    this.#context = context;
    this.#output = output;
  }

  /** For good: a browser connects an element once. */
  connect(element: HTMLAudioElement): void {
    this.#context.createMediaElementSource(element).connect(this.#output);
  }

  onFailure(callback: () => void): void {
    this.#context.addEventListener('error', callback);
  }

  wake(): void {
    this.#resting?.cancel();
    this.#resting = null;
    // Stays open until the person has clicked somewhere, if the browser wants that.
    void this.#context.resume();
  }

  rest(): void {
    this.#resting ??= this.#clock.after(RESTS_AFTER_MS, () => void this.#context.suspend());
  }

  close(): void {
    this.#resting?.cancel();
    void this.#context.close();
  }
}
