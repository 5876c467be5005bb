import type { Clock, Timer } from '../../platform/clock';
import type { Media, MediaSource } from '../../platform/media';
import { EventStream, ValueStream } from '../../state/stream';
import { idlePlayerState, type QorPlayerState } from './audio-service';
import type { NativePlayer, NativePlayerError } from './native-player';

const POSITION_PERIOD_MS = 200;
/**
 * The next source starts this long before the present one ends. What encoders add at the ends of a file is silent
 * and lasts about as long, so that nothing is lost and no gap is heard.
 */
const HEAD_START_MS = 35;

/** What an element says of its error, where the host knows no better. */
const elementErrors: Readonly<Record<number, string>> = {
  2: 'socket closed',
  3: 'decoding failed',
  4: 'unrecognized input format',
};

/** One source in an audio element of its own. */
interface Deck {
  readonly element: HTMLAudioElement;
  readonly key: string;
}

export class HtmlAudioPlayer implements NativePlayer {
  readonly playerStates = new ValueStream<QorPlayerState>(idlePlayerState);
  readonly positions = new ValueStream(0);
  readonly durations = new ValueStream<number | null>(null);
  readonly bufferedPositions = new ValueStream(0);
  readonly speeds = new ValueStream(1);
  readonly advances = new EventStream<void>();
  readonly errors = new EventStream<NativePlayerError>();

  readonly #media: Media;
  readonly #clock: Clock;
  #deck: Deck | null = null;
  #next: Deck | null = null;
  #isWanted = false;
  #isWaiting = false;
  #volume = 1;
  #loads = 0;
  #ticks: Timer | null = null;
  #start: Timer | null = null;

  constructor(media: Media, clock: Clock) {
    this.#media = media;
    this.#clock = clock;
  }

  get playerState(): QorPlayerState {
    return this.playerStates.value;
  }

  get positionMs(): number {
    return (this.#deck?.element.currentTime ?? 0) * 1000;
  }

  get durationMs(): number | null {
    return this.#deck && durationOf(this.#deck.element);
  }

  get bufferedPositionMs(): number {
    const { buffered, currentTime = 0 } = this.#deck?.element ?? {};
    if (!buffered) return 0;
    for (let range = 0; range < buffered.length; range += 1) {
      if (buffered.start(range) <= currentTime && currentTime <= buffered.end(range)) return buffered.end(range) * 1000;
    }
    return currentTime * 1000;
  }

  get length(): number {
    return (this.#deck ? 1 : 0) + (this.#next ? 1 : 0);
  }

  async open(source: MediaSource): Promise<number | null> {
    this.#loads += 1;
    const load = this.#loads;
    this.#clear();
    const deck = await this.#load(source);
    if (load !== this.#loads) {
      this.#release(deck);
      throw interrupted;
    }
    this.#deck = deck;
    this.#isWaiting = true;
    this.#tell();
    await this.#untilLoaded(deck);
    this.#isWaiting = false;
    this.#attach(deck);
    this.durations.emit(this.durationMs);
    this.#tell();
    return this.durationMs;
  }

  async append(source: MediaSource): Promise<void> {
    const load = this.#loads;
    const next = await this.#load(source);
    if (load === this.#loads && this.#deck) {
      this.#release(this.#next);
      this.#next = next;
    } else {
      this.#release(next);
    }
  }

  async removeNext(): Promise<void> {
    this.#cancelStart();
    this.#release(this.#next);
    this.#next = null;
  }

  async play(): Promise<void> {
    const deck = this.#deck;
    if (!deck) return;
    this.#isWanted = true;
    this.#tell();
    this.#ticks ??= this.#clock.every(POSITION_PERIOD_MS, () => this.#tick());
    try {
      await deck.element.play();
    } catch (error) {
      // A pause or another source came first: that is no failure of this one.
      if ((error as DOMException).name === 'AbortError' || deck !== this.#deck) return;
      this.#isWanted = false;
      this.#tell();
      throw error;
    }
  }

  pause(): void {
    this.#isWanted = false;
    this.#cancelStart();
    this.#deck?.element.pause();
    this.#stopTicking();
    this.#tell();
  }

  stop(): void {
    this.#loads += 1;
    this.#clear();
    this.#tell();
  }

  async seekTo(positionMs: number): Promise<void> {
    const element = this.#deck?.element;
    if (!element) return;
    this.#cancelStart();
    const seeked = new Promise((resolve) => {
      for (const event of ['seeked', 'error', 'emptied']) element.addEventListener(event, resolve, { once: true });
    });
    element.currentTime = positionMs / 1000;
    this.positions.emit(positionMs);
    await seeked;
    // An element that had come to its end stays paused.
    if (this.#isWanted && element.paused) await this.play();
    this.#tell();
  }

  setSpeed(speed: number): void {
    this.speeds.emit(speed);
    for (const deck of [this.#deck, this.#next]) if (deck) this.#adjust(deck.element);
    // The end comes at another time now.
    this.#cancelStart();
  }

  setVolume(volume: number): void {
    this.#volume = volume;
    for (const deck of [this.#deck, this.#next]) if (deck) this.#adjust(deck.element);
  }

  dispose(): void {
    this.stop();
    for (const stream of [this.playerStates, this.positions, this.durations, this.bufferedPositions, this.speeds]) {
      stream.close();
    }
    this.advances.close();
    this.errors.close();
  }

  async #load(source: MediaSource): Promise<Deck> {
    const [address] = await this.#media.register([source]);
    if (!address) throw new Error('The host gave no address');
    const element = new Audio();
    element.preload = 'auto';
    element.src = address.url;
    this.#adjust(element);
    return { element, key: address.key };
  }

  #adjust(element: HTMLAudioElement): void {
    element.defaultPlaybackRate = this.speeds.value;
    element.playbackRate = this.speeds.value;
    element.volume = this.#volume;
  }

  #untilLoaded(deck: Deck): Promise<void> {
    return new Promise((resolve, reject) => {
      const { element } = deck;
      element.addEventListener('loadedmetadata', () => resolve(), { once: true });
      element.addEventListener('error', () => void this.#explain(deck).then(reject), { once: true });
      element.addEventListener('emptied', () => reject(interrupted), { once: true });
    });
  }

  /** Listens to the deck that plays. */
  #attach(deck: Deck): void {
    const { element } = deck;
    const whileCurrent = (react: () => void) => () => {
      if (deck === this.#deck) react();
    };
    const setWaiting = (isWaiting: boolean) =>
      whileCurrent(() => {
        this.#isWaiting = isWaiting;
        this.#tell();
      });
    element.addEventListener('waiting', setWaiting(true));
    element.addEventListener('playing', setWaiting(false));
    element.addEventListener('canplay', setWaiting(false));
    element.addEventListener(
      'durationchange',
      whileCurrent(() => this.durations.emit(this.durationMs)),
    );
    element.addEventListener(
      'ended',
      whileCurrent(() => (this.#next ? void this.#advance() : this.#complete())),
    );
    element.addEventListener(
      'error',
      whileCurrent(() => void this.#explain(deck).then((error) => this.errors.emit(error))),
    );
  }

  #tick(): void {
    this.positions.emit(this.positionMs);
    this.bufferedPositions.emit(this.bufferedPositionMs);
    const remainingMs = ((this.durationMs ?? Number.POSITIVE_INFINITY) - this.positionMs) / this.speeds.value;
    if (this.#next && !this.#start && remainingMs < 3 * POSITION_PERIOD_MS) {
      this.#start = this.#clock.after(remainingMs - HEAD_START_MS, () => void this.#advance());
    }
  }

  /** The next source starts; the present one fades into its own end. */
  async #advance(): Promise<void> {
    const [ending, next] = [this.#deck, this.#next];
    if (!ending || !next || !this.#isWanted) return;
    this.#next = null;
    try {
      await next.element.play();
    } catch {
      this.#release(next);
      // The end of the present source is still to come, unless it was what led here.
      if (ending === this.#deck && ending.element.ended) this.#complete();
      return;
    }
    if (ending !== this.#deck) {
      this.#release(next);
      return;
    }
    this.#start = null;
    this.#deck = next;
    this.#isWaiting = false;
    this.#attach(next);
    ending.element.addEventListener('ended', () => this.#release(ending), { once: true });
    if (ending.element.ended) this.#release(ending);
    this.advances.emit();
    this.durations.emit(this.durationMs);
    this.positions.emit(this.positionMs);
    this.#tell();
  }

  #complete(): void {
    this.positions.emit(this.positionMs);
    this.#stopTicking();
    this.#tell();
  }

  #tell(): void {
    const element = this.#deck?.element;
    const playing = this.#isWanted && element !== undefined;
    if (!element) this.playerStates.emit(idlePlayerState);
    else if (element.readyState === 0) this.playerStates.emit({ playing, processingState: 'loading' });
    else if (element.ended) this.playerStates.emit({ playing, processingState: 'completed' });
    else this.playerStates.emit({ playing, processingState: this.#isWaiting ? 'buffering' : 'ready' });
  }

  /** The host knows the reason; the element only that there is one. */
  async #explain({ element, key }: Deck): Promise<NativePlayerError> {
    const code = element.error?.code ?? 0;
    const failure = await this.#media.failure(key).catch(() => null);
    return { type: 'failed', code, message: failure?.message ?? elementErrors[code] ?? '' };
  }

  #clear(): void {
    this.#isWanted = false;
    this.#isWaiting = false;
    this.#cancelStart();
    this.#stopTicking();
    this.#release(this.#deck);
    this.#release(this.#next);
    this.#deck = null;
    this.#next = null;
  }

  #release(deck: Deck | null): void {
    if (!deck) return;
    deck.element.pause();
    deck.element.removeAttribute('src');
    deck.element.load();
    void this.#media.release([deck.key]);
  }

  #cancelStart(): void {
    this.#start?.cancel();
    this.#start = null;
  }

  #stopTicking(): void {
    this.#ticks?.cancel();
    this.#ticks = null;
  }
}

const interrupted: NativePlayerError = { type: 'interrupted', message: 'Loading interrupted' };

function durationOf({ duration }: HTMLAudioElement): number | null {
  return Number.isFinite(duration) ? duration * 1000 : null;
}
