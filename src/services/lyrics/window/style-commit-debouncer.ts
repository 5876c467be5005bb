import type { Clock, Timer } from '../../../platform/clock';
import type { LyricsWindowStyle } from './lyrics-window-style';

const DELAY_MS = 250;

export class LyricsWindowStyleCommitDebouncer {
  readonly #clock: Clock;
  readonly #commit: (style: LyricsWindowStyle) => void;
  #pending: { readonly style: LyricsWindowStyle; readonly timer: Timer } | null = null;

  constructor(clock: Clock, commit: (style: LyricsWindowStyle) => void) {
    this.#clock = clock;
    this.#commit = commit;
  }

  get pendingStyle(): LyricsWindowStyle | undefined {
    return this.#pending?.style;
  }

  schedule(style: LyricsWindowStyle): void {
    this.cancel();
    this.#pending = { style, timer: this.#clock.after(DELAY_MS, () => this.flush()) };
  }

  flush(): void {
    const style = this.pendingStyle;
    this.cancel();
    if (style) this.#commit(style);
  }

  cancel(): void {
    this.#pending?.timer.cancel();
    this.#pending = null;
  }
}
