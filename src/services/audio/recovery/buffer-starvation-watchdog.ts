import { Logger } from '../../../core/logging/logger';
import type { Clock, Timer } from '../../../platform/clock';

const log = new Logger('BufferStarvationWatchdog');

const PATIENCE_MS = 15_000;

/** Notices playback that has waited for data too long. A player that lost its network often says nothing else. */
export class BufferStarvationWatchdog {
  readonly #clock: Clock;
  readonly #onStarvation: () => void;
  #timer: Timer | null = null;

  constructor(clock: Clock, onStarvation: () => void) {
    this.#clock = clock;
    this.#onStarvation = onStarvation;
  }

  /** Told at every change whether playback waits for data now. */
  update(isStarving: boolean): void {
    if (!isStarving) this.cancel();
    else this.#timer ??= this.#clock.after(PATIENCE_MS, () => this.#bark());
  }

  /** Playback waits for other data now. A back end that waited already does not say so again. */
  countAnew(): void {
    const isStarving = this.#timer !== null;
    this.cancel();
    this.update(isStarving);
  }

  cancel(): void {
    this.#timer?.cancel();
    this.#timer = null;
  }

  #bark(): void {
    this.#timer = null;
    log.warning('Playback has been buffering for 15s');
    this.#onStarvation();
  }
}
