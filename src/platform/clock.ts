/** A running timer. Cancelling it twice, or after it fired, does nothing. */
export interface Timer {
  cancel(): void;
}

/** All "now" and all timers of the application, so that tests can step time by hand. */
export interface Clock {
  now(): Date;
  /** Milliseconds that only ever grow, for measuring spans. */
  elapsedMs(): number;
  after(delayMs: number, callback: () => void): Timer;
  every(periodMs: number, callback: () => void): Timer;
  delay(delayMs: number): Promise<void>;
}
