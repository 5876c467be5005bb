/** A running timer. Cancelling it twice, or after it fired, does nothing. */
export interface Timer {
  cancel(): void;
}

/** All "now" and all timers of the application, so that tests can step time by hand. */
export interface Clock {
  now(): Date;
  /** Milliseconds that only ever grow, for measuring spans. */
  elapsedMs(): number;
  /** A delay may be of any length. What was due before now, or at no time at all, is due at once; Infinity never comes. */
  after(delayMs: number, callback: () => void): Timer;
  /** Refuses a period that is not above 0: it would ring without pause. */
  every(periodMs: number, callback: () => void): Timer;
  delay(delayMs: number): Promise<void>;
}
