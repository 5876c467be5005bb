import type { Clock, Timer } from '../../../platform/clock';
import { initialPlayerState, type PlayerState } from '../player-state';

const ENOUGH_MS = 30_000;
/** From then on a little less does too, or the line would be taken and left all the time. */
const STILL_ENOUGH_MS = 20_000;
/** A player that has the line to itself and gains less than that in this time gets little more by it. */
const TRIAL_MS = 10_000;
const WORTHWHILE_GAIN_MS = 5000;
/** When less than that part still arrives beside downloads, the line is too slow for both, and not the server. */
const SHARE_BESIDE_OTHERS = 0.75;
/** Sound arrives in pieces: earlier, nobody can tell how much it is. */
const JUDGED_AFTER_MS = 3000;
const SEEK_MS = 2000;
/** Stated lengths are rounded. */
const ROUNDING_MS = 1500;

/**
 * Has downloads and covers leave the line to a player that is short of sound, as long as it gains by that: some servers
 * send no faster than is heard. So the line is left for a trial, and when that was in vain, only once the player loses
 * beside others.
 */
export class SoundShortage {
  readonly #clock: Clock;
  readonly #onChange: (isShort: boolean) => void;
  #player = initialPlayerState;
  /** With less in hand the player is short. */
  #neededMs = ENOUGH_MS;
  /** Runs while the line is left to the player. */
  #trial: Timer | null = null;
  /** Twice as long after each one that only seemed to be in vain. */
  #trialMs = TRIAL_MS;
  /** When the line was last left or taken, and what had arrived. */
  #change = { atMs: 0, bufferedPositionMs: 0 };
  /** How much sound arrived in a second of the last trial that was in vain. */
  #paceAlone: number | null = null;
  #isShort = false;

  constructor(clock: Clock, onChange: (isShort: boolean) => void) {
    this.#clock = clock;
    this.#onChange = onChange;
  }

  /** Told of every change. */
  update(player: PlayerState): void {
    const before = this.#player;
    this.#player = player;
    if (!isSameSound(player, before)) {
      this.#endTrial(ENOUGH_MS);
      this.#paceAlone = null;
      this.#trialMs = TRIAL_MS;
    }
    // It fell silent, whatever it was thought to need.
    if (player.isBuffering && !before.isBuffering) this.#neededMs = ENOUGH_MS;

    const inHandMs = soundInHandMs(player);
    if (this.#trial) {
      if (inHandMs >= ENOUGH_MS) this.#endTrial(STILL_ENOUGH_MS);
    } else if (inHandMs < this.#neededMs) {
      if (this.#paceAlone === null) this.#startTrial(inHandMs);
      else if (this.#losesBesideOthers(this.#paceAlone)) {
        this.#trialMs *= 2;
        this.#startTrial(inHandMs);
      }
    }
    this.#tell();
  }

  dispose(): void {
    this.#endTrial(ENOUGH_MS);
    this.#tell();
  }

  #startTrial(inHandMs: number): void {
    this.#noteChange();
    this.#trial = this.#clock.after(this.#trialMs, () => {
      const reachedMs = soundInHandMs(this.#player);
      if (reachedMs >= inHandMs + WORTHWHILE_GAIN_MS) {
        this.#startTrial(reachedMs);
        return;
      }
      this.#paceAlone = this.#pace();
      this.#endTrial(reachedMs / 2);
      this.#tell();
    });
  }

  #endTrial(neededMs: number): void {
    this.#trial?.cancel();
    this.#trial = null;
    this.#neededMs = neededMs;
    this.#noteChange();
  }

  #noteChange(): void {
    this.#change = { atMs: this.#clock.elapsedMs(), bufferedPositionMs: this.#player.bufferedPositionMs };
  }

  #losesBesideOthers(paceAlone: number): boolean {
    const isKnown = this.#clock.elapsedMs() - this.#change.atMs >= JUDGED_AFTER_MS;
    return isKnown && this.#pace() < paceAlone * SHARE_BESIDE_OTHERS;
  }

  /** Since the last change. */
  #pace(): number {
    const { atMs, bufferedPositionMs } = this.#change;
    return (this.#player.bufferedPositionMs - bufferedPositionMs) / (this.#clock.elapsedMs() - atMs);
  }

  #tell(): void {
    const isShort = this.#trial !== null;
    if (isShort === this.#isShort) return;
    this.#isShort = isShort;
    this.#onChange(isShort);
  }
}

/** False also after a seek, and when a load begins or ends. */
function isSameSound(a: PlayerState, b: PlayerState): boolean {
  const isSameTrack = a.playingTrack?.uniqueKey === b.playingTrack?.uniqueKey;
  return isSameTrack && a.isLoading === b.isLoading && Math.abs(a.positionMs - b.positionMs) < SEEK_MS;
}

/** In the time that it takes to hear it. Infinite when nobody waits for more. */
function soundInHandMs(player: PlayerState): number {
  const { positionMs, bufferedPositionMs, durationMs, speed } = player;
  if (player.isLoading) return player.loadsToPlay ? 0 : Number.POSITIVE_INFINITY;
  const isFromNetwork = player.currentStreamType !== null;
  const hasArrived = durationMs !== null && bufferedPositionMs > durationMs - ROUNDING_MS;
  if (!player.isPlaying || !isFromNetwork || hasArrived) return Number.POSITIVE_INFINITY;
  return (bufferedPositionMs - positionMs) / speed;
}
