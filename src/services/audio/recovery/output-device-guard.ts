import { Logger } from '../../../core/logging/logger';
import type { ToastService } from '../../../core/toasts/toast-service';
import { t } from '../../../i18n/texts';
import type { Clock } from '../../../platform/clock';

const log = new Logger('OutputDeviceGuard');

const SILENCE_MS = 5000;
const TOAST_PAUSE_MS = 3000;

/** Notices that the device for the sound has failed. Back ends then try again and again to play. */
export class OutputDeviceGuard {
  readonly #clock: Clock;
  readonly #toasts: ToastService;
  #failedAtMs = Number.NEGATIVE_INFINITY;
  #isTriedAgain = false;

  constructor(clock: Clock, toasts: ToastService) {
    this.#clock = clock;
    this.#toasts = toasts;
  }

  /** What begins to play now does so by itself, for a device that has just failed. */
  get holdsBack(): boolean {
    return !this.#isTriedAgain && this.#clock.elapsedMs() - this.#failedAtMs < SILENCE_MS;
  }

  /** Somebody wants to hear something. */
  tryAgain(): void {
    this.#isTriedAgain = true;
  }

  onFailure(raw: string): void {
    log.error(`Audio output device failed: ${raw}`);
    const sinceLastMs = this.#clock.elapsedMs() - this.#failedAtMs;
    this.#failedAtMs = this.#clock.elapsedMs();
    this.#isTriedAgain = false;
    if (sinceLastMs >= TOAST_PAUSE_MS) this.#toasts.showError(t.audio.audioOutputFailed);
  }
}
