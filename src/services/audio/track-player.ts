import { Logger } from '../../core/logging/logger';
import type { Track } from '../../data/models/track';
import type { AudioStreamResult } from '../../data/sources/capabilities';
import type { Clock } from '../../platform/clock';
import type { QorAudioService } from './audio-service';
import type { PlaybackStreams } from './audio-stream-manager';
import { PlaybackHandoffGate } from './playback-handoff-gate';
import { PlaybackRequestSession, type PlaybackSessionCommand } from './playback-request-session';
import type { PlaybackSessionResult } from './playback-session-result';
import type { PlaybackTimeoutBudget } from './playback-timeout';
import { type PlayerStatus, streamDetails } from './player-status';
import type { QueueManager } from './queue-manager';
import type { PlayMode } from './queue-state';

const log = new Logger('TrackPlayer');

/** One playing of a track, from the command that asked for it to its end, however often it has to be started anew. */
export interface Playing {
  mode: PlayMode;
  /** The queue reached the track by itself: nobody waits for it, and nobody may be there to read a message. */
  readonly isUnattended: boolean;
  /** It was loaded before. */
  hasBegun: boolean;
  /** Its buffer ran dry once. */
  hasStarved: boolean;
  /** The person has paused it. */
  isPaused: boolean;
  /** Where it last ended before its time. */
  endedEarlyAtMs: number | null;
  /** Nothing more is tried: the failure stays in sight, whatever the back end reports. */
  hasFailed: boolean;
}

export interface PlayOptions {
  readonly mode: PlayMode;
  readonly isUnattended?: boolean;
  /** Where to go on once the track plays; 0 for its start. */
  readonly resumeAtMs?: number;
  /** The person changed the track and may drag at the progress bar before it has settled. */
  readonly stabilizesSeeks?: boolean;
}

export interface RestoreOptions {
  readonly mode: PlayMode;
  readonly isUnattended?: boolean;
  readonly positionMs: number;
  readonly play: boolean;
}

export interface TrackPlayerOptions {
  readonly audio: QorAudioService;
  readonly streams: PlaybackStreams;
  readonly clock: Clock;
  readonly budget: PlaybackTimeoutBudget;
  readonly queue: QueueManager;
  readonly status: PlayerStatus;
  readonly beforePlayback: () => Promise<void>;
  /** A track is about to be loaded; the back end forgets everything else. */
  readonly onLoading: () => void;
  /** Told when another track shows or its loading ends. */
  readonly onChange: () => void;
  /** A track is loaded. `isNew` once for every playing, which may need several loads. */
  readonly onLoaded: (track: Track, isNew: boolean) => void;
  /** The track broke down while it played, and the back end was stopped. */
  readonly onMediaFailed: (track: Track) => void;
}

/** Plays one track at a time and shows how that goes. What plays next is for others to say. */
export class TrackPlayer {
  readonly #options: TrackPlayerOptions;
  readonly #session: PlaybackRequestSession;
  readonly #gate: PlaybackHandoffGate;
  #playing: Playing = newPlaying({ mode: 'queue' });

  constructor(options: TrackPlayerOptions) {
    this.#options = options;
    const { audio, streams, clock, budget, beforePlayback, onMediaFailed } = options;
    this.#gate = new PlaybackHandoffGate(clock, (positionMs) => this.#performSeek(positionMs));
    this.#session = new PlaybackRequestSession({
      audio,
      streams,
      clock,
      budget,
      beforePlayback,
      onMediaFailed: () => options.status.track && onMediaFailed(options.status.track),
      onLoading: () => {
        this.#gate.startLoading();
        options.onLoading();
        options.status.showLoading();
      },
    });
  }

  get playing(): Playing {
    return this.#playing;
  }

  get isLoading(): boolean {
    return this.#gate.isLoading;
  }

  /** Changes with every request and every cancel: who waited can tell whether somebody else took over. */
  get requestId(): number {
    return this.#session.currentRequestId;
  }

  /** The back end's position means something: it does not load, and no seek is still to come. */
  get isSettled(): boolean {
    return !this.isLoading && this.#gate.pendingPositionMs === null;
  }

  /** What plays is not the queue's current track. */
  get isOutsideQueue(): boolean {
    const { queue, status } = this.#options;
    if (this.#playing.mode === 'temporary' || this.#playing.mode === 'detached') return true;
    if (!status.track) return false;
    return queue.currentTrack ? queue.currentTrack.id !== status.track.id : queue.tracks.length > 0;
  }

  /** What plays is the queue's current track. */
  get isInQueue(): boolean {
    return this.#options.status.track !== null && !this.isOutsideQueue;
  }

  start(track: Track, options: PlayOptions): Promise<PlaybackSessionResult> {
    this.#playing = newPlaying(options);
    const { mode, resumeAtMs = 0, stabilizesSeeks = false } = options;
    return this.#load(track, resumeAtMs, stabilizesSeeks || resumeAtMs > 0, () =>
      this.#startAt(resumeAtMs, { track: track.copy(), persist: mode !== 'temporary' }),
    );
  }

  /** The same playing again, from where it broke off. */
  retry(track: Track, resumeAtMs: number): Promise<PlaybackSessionResult> {
    return this.#load(track, resumeAtMs, resumeAtMs > 0, () =>
      this.#startAt(resumeAtMs, { track: track.copy(), persist: false }),
    );
  }

  /** Goes on with a track that was left; that is no new play. */
  restore(track: Track, options: RestoreOptions): Promise<PlaybackSessionResult> {
    const { positionMs, play } = options;
    this.#playing = { ...newPlaying(options), hasBegun: true, isPaused: !play };
    return this.#load(track, positionMs, false, () => this.#session.restore({ track: track.copy(), positionMs, play }));
  }

  /** The back end went on to this track by itself. */
  follow(track: Track, streamResult: AudioStreamResult | null): void {
    // Whatever still waited concerned the track before.
    this.#session.cancelActive();
    this.#playing = newPlaying({ mode: this.#playing.mode, isUnattended: true });
    this.#show(track, streamResult);
  }

  /** Calls off what loads, and whatever waits for its turn to load. */
  async cancel(reason: string): Promise<void> {
    this.#session.cancelActive();
    if (!this.isLoading) return;
    this.#gate.abandon(reason);
    this.#options.status.change({ isLoading: false });
    // Left alone, the back end would play it all the same.
    await this.halt();
  }

  /**
   * Silences the back end. It goes back to zero then, but the track is to go on from where it stood.
   * Answers false when somebody took over meanwhile.
   */
  async halt(): Promise<boolean> {
    const { audio, queue, status } = this.#options;
    const { requestId } = this;
    const { positionMs } = status.state;
    const { currentPositionMs } = queue;
    await audio.stop().catch((error) => log.error('Failed to stop the player', error));
    if (requestId !== this.requestId) return false;
    queue.currentPositionMs = currentPositionMs;
    status.change({ isPlaying: false, isBuffering: false, positionMs });
    return true;
  }

  seekTo(positionMs: number): Promise<void> {
    return this.#gate.seekTo(positionMs);
  }

  onMediaOpenError(message: string): Promise<void> {
    return this.#session.onMediaOpenError(message, this.#options.status.state.positionMs);
  }

  dispose(): void {
    this.#gate.abandon('controller disposed');
    this.#session.dispose();
  }

  /** The seek is held back like any other of these moments, so that one of the person's replaces it. */
  #startAt(positionMs: number, command: PlaybackSessionCommand): Promise<PlaybackSessionResult> {
    const result = this.#session.start(command);
    if (positionMs > 0 && this.isLoading) void this.#gate.seekTo(positionMs);
    return result;
  }

  async #load(
    track: Track,
    positionMs: number,
    stabilizesSeeks: boolean,
    request: () => Promise<PlaybackSessionResult>,
  ): Promise<PlaybackSessionResult> {
    const { status, queue, onChange } = this.#options;
    status.showTrack(track);
    const loading = request();
    // Where it will go on; another try starts from there too.
    status.change({ positionMs, loadsToPlay: !this.#playing.isPaused });
    onChange();
    const result = await loading;
    const { requestId } = result;
    if (requestId !== this.#session.currentRequestId) return { kind: 'superseded', requestId };

    if (result.kind === 'completed') {
      this.#gate.finishLoading({ stabilizesSeeks });
      if (queue.currentTrack?.id === result.track.id) queue.replaceTrack(result.track.copy());
      this.#show(result.track, result.streamResult);
    } else {
      this.#gate.abandon('playback loading state reset');
      status.change({ isLoading: false });
      status.publishPlayback();
      onChange();
    }
    return result;
  }

  #show(track: Track, streamResult: AudioStreamResult | null): void {
    const { audio, status, onChange, onLoaded } = this.#options;
    status.showTrack(track);
    status.change({ isLoading: false, ...streamDetails(streamResult) });
    if (this.isSettled) status.change({ positionMs: audio.positionMs });
    onChange();
    const isNew = !this.#playing.hasBegun;
    this.#playing.hasBegun = true;
    onLoaded(track, isNew);
  }

  /** Saved at once, so that a restart finds the place. */
  async #performSeek(positionMs: number): Promise<void> {
    const { audio, queue } = this.#options;
    await audio.seekTo(positionMs);
    if (this.isInQueue) queue.currentPositionMs = positionMs;
    await queue.savePositionNow();
  }
}

function newPlaying({ mode, isUnattended = false }: Pick<PlayOptions, 'mode' | 'isUnattended'>): Playing {
  return {
    mode,
    isUnattended,
    hasBegun: false,
    isPaused: false,
    hasStarved: false,
    endedEarlyAtMs: null,
    hasFailed: false,
  };
}
