import type { Clock } from '../../platform/clock';

/** Players report every 200 ms. When they stay silent for this long, the sound has stalled. */
const RUNS_ON_FOR_MS = 500;
/** A report that lies this little behind the reckoning is late, and no seek. */
const JITTER_MS = 100;

export interface PositionReport {
  readonly positionMs: number;
  /** 0 while nothing sounds. */
  readonly speed: number;
}

/** The playback position between two reports of the player. */
export class RunningPosition {
  readonly #clock: Clock;
  readonly #report: PositionReport;
  readonly #reportedAtMs: number;
  /** So that a line which has begun is not taken back. */
  readonly #reachedMs: number;

  constructor(clock: Clock, report: PositionReport, before?: RunningPosition) {
    this.#clock = clock;
    this.#report = report;
    this.#reportedAtMs = clock.elapsedMs();
    const reckonedMs = before?.nowMs ?? 0;
    this.#reachedMs = reckonedMs - report.positionMs < JITTER_MS ? reckonedMs : 0;
  }

  get nowMs(): number {
    const { positionMs, speed } = this.#report;
    return Math.max(this.#reachedMs, positionMs + Math.min(this.#ageMs, RUNS_ON_FOR_MS) * speed);
  }

  /** How long it takes until a position ahead is reached; null when that is for a later report to tell. */
  waitMsUntil(targetMs: number): number | null {
    const { positionMs, speed } = this.#report;
    const dueMs = (targetMs - positionMs) / speed;
    return dueMs < RUNS_ON_FOR_MS ? Math.max(1, Math.ceil(dueMs - this.#ageMs)) : null;
  }

  get #ageMs(): number {
    return this.#clock.elapsedMs() - this.#reportedAtMs;
  }
}
