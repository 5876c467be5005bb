import type { Clock, Timer } from '../../../platform/clock';
import { initialPlayerState, type PlayerState } from '../player-state';

/** Who has less than the one in hand is short of sound until there is the other. */
const LITTLE_MS = 15_000;
const ENOUGH_MS = 30_000;
/** Some servers send no faster than is heard, however long the player has the line to itself. */
const TURN_MS = 10_000;
/** When less than that part of the sound still arrives beside downloads, the line is too slow for both. */
const SHARE_BESIDE_OTHERS = 0.75;
/** Sound arrives in pieces: earlier, nobody can tell how much it is. */
const JUDGED_AFTER_MS = 2000;
const SEEK_MS = 2000;
/** Stated lengths are rounded. */
const ROUNDING_MS = 1500;

/**
 * Has downloads and covers leave the line to a player that is short of sound: for a turn, and for another one only when
 * less sound has arrived since.
 */
export class SoundShortage {
  readonly #clock: Clock;
  readonly #onChange: (isShort: boolean) => void;
  #player = initialPlayerState;
  /** Runs while the player has the line to itself. */
  #turn: Timer | null = null;
  /** When the line was last left or taken, and what had arrived. */
  #change = { atMs: 0, bufferedPositionMs: 0 };
  /** How much sound arrived in a second of the last turn that did not give it enough. */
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
      this.#endTurn();
      this.#paceAlone = null;
    }
    const inHandMs = soundInHandMs(player);
    if (this.#turn && inHandMs >= ENOUGH_MS) this.#endTurn();
    else if (!this.#turn && inHandMs < LITTLE_MS && this.#gainsByTurn()) this.#beginTurn();
    this.#tell();
  }

  dispose(): void {
    this.#endTurn();
    this.#tell();
  }

  #beginTurn(): void {
    this.#noteChange();
    this.#turn = this.#clock.after(TURN_MS, () => {
      this.#paceAlone = this.#pace();
      this.#endTurn();
      this.#tell();
    });
  }

  #endTurn(): void {
    this.#turn?.cancel();
    this.#turn = null;
    this.#noteChange();
  }

  #noteChange(): void {
    this.#change = { atMs: this.#clock.elapsedMs(), bufferedPositionMs: this.#player.bufferedPositionMs };
  }

  #gainsByTurn(): boolean {
    if (this.#paceAlone === null) return true;
    const isKnown = this.#clock.elapsedMs() - this.#change.atMs >= JUDGED_AFTER_MS;
    return isKnown && this.#pace() < this.#paceAlone * SHARE_BESIDE_OTHERS;
  }

  /** Since the last change. */
  #pace(): number {
    const { atMs, bufferedPositionMs } = this.#change;
    return (this.#player.bufferedPositionMs - bufferedPositionMs) / (this.#clock.elapsedMs() - atMs);
  }

  #tell(): void {
    const isShort = this.#turn !== null;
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
  const { positionMs, bufferedPositionMs, durationMs, speed, playingTrack } = player;
  if (player.isLoading) return player.loadsToPlay && !playingTrack?.hasAnyDownload ? 0 : Number.POSITIVE_INFINITY;
  const isFromNetwork = player.currentStreamType !== null;
  const hasArrived = durationMs !== null && bufferedPositionMs > durationMs - ROUNDING_MS;
  if (!player.isPlaying || !isFromNetwork || hasArrived) return Number.POSITIVE_INFINITY;
  return (bufferedPositionMs - positionMs) / speed;
}
