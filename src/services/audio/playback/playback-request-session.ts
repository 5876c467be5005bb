import { Logger } from '../../../core/logging/logger';
import type { Track } from '../../../data/models/track';
import type { AudioStreamResult } from '../../../data/sources/capabilities';
import type { Clock } from '../../../platform/clock';
import { type QorAudioService, StreamOpenFailedException } from '../back-ends/audio-service';
import type { PlaybackEndReason } from '../back-ends/playback-end-reason';
import type { PlaybackSelection, PlaybackStreams } from '../streams/audio-stream-manager';
import type { PreparedPlaybackMedia } from '../streams/prepared-playback-media';
import type { PlaybackSessionResult } from './playback-session-result';
import { PlaybackDeadline, type PlaybackTimeoutBudget, PlaybackTimeoutException } from './playback-timeout';

const log = new Logger('PlaybackRequestSession');

/** How long the back end may take to get over a medium that it could not open. */
const RECOVERY_GRACE_MS = 2000;
const RECOVERY_PROGRESS_MS = 500;

export interface PlaybackSessionCommand {
  readonly track: Track;
  /** Keep the resolved stream with the stored track. */
  readonly persist: boolean;
  readonly positionMs: number;
  /** Otherwise the track waits at its position. */
  readonly play: boolean;
}

export interface PlaybackSessionOptions {
  readonly audio: QorAudioService;
  readonly streams: PlaybackStreams;
  readonly clock: Clock;
  readonly budget: PlaybackTimeoutBudget;
  /** Takes the back end from whoever else uses it; every request waits for it. */
  readonly beforePlayback: () => Promise<void>;
}

/** The road from a track to a back end that plays it. One request runs at a time: a newer one ends the older. */
export class PlaybackRequestSession {
  readonly #options: PlaybackSessionOptions;
  readonly #audio: QorAudioService;
  readonly #streams: PlaybackStreams;
  #requestId = 0;
  #isDisposed = false;
  #loading: PlayRequest | null = null;
  /** The request whose medium broke down while it played, until it is clear whether the back end gets over it. */
  #judgedRequestId: number | null = null;

  constructor(options: PlaybackSessionOptions) {
    this.#options = options;
    this.#audio = options.audio;
    this.#streams = options.streams;
  }

  /** Changes with every request and every cancel. */
  get currentRequestId(): number {
    return this.#requestId;
  }

  async start(command: PlaybackSessionCommand): Promise<PlaybackSessionResult> {
    this.cancelActive();
    const requestId = this.#requestId;
    if (this.#isDisposed) return { kind: 'superseded', requestId };
    const { beforePlayback } = this.#options;
    const request = new PlayRequest();
    this.#loading = request;

    let result: PlaybackSessionResult;
    try {
      await request.step('radio stop', beforePlayback());
      await request.step('player stop', this.#audio.stop());
      const { media, streamResult } = await this.#playOnceLoggedIn(command, request);
      streamResult?.onServed?.();
      result = { kind: 'completed', requestId, track: media.track, streamResult };
    } catch (error) {
      result = { kind: 'failed', requestId, error };
    }
    if (requestId === this.#requestId) await request.judgement;
    if (requestId !== this.#requestId) {
      log.debug(`Play request ${requestId} superseded after ${request.latestStep}, aborting`);
      return { kind: 'superseded', requestId };
    }
    this.#loading = null;
    // A broken medium outranks whatever else came of the request.
    if (request.abortedBy) result = { kind: 'failed', requestId, error: request.abortedBy };
    // The next try is not to end at the same address.
    if (result.kind !== 'completed') this.#streams.invalidateResolvedStream(command.track);
    return result;
  }

  /** Supersedes the request that loads, if any. */
  cancelActive(): void {
    this.#requestId += 1;
    this.#loading?.abort(new Error('The play request was superseded'));
    this.#loading = null;
  }

  /** The back end lost the connection of the medium that loads. */
  failLoading(reason: PlaybackEndReason): void {
    this.#loading?.abort(new StreamOpenFailedException(reason));
  }

  /**
   * The back end could not open or decode its medium. That counts only when it does not play on by itself. A
   * request that loads fails then; for a medium that played already, the answer tells whether it is broken.
   */
  async onMediaOpenError(reason: PlaybackEndReason, positionMs: number): Promise<boolean> {
    const request = this.#loading;
    if (request) {
      request.judgement ??= this.#staysBroken(positionMs).then((isBroken) => {
        if (isBroken) request.abort(new StreamOpenFailedException(reason));
      });
      await request.judgement;
      return false;
    }
    const requestId = this.#requestId;
    if (this.#judgedRequestId === requestId) return false;
    this.#judgedRequestId = requestId;
    const isBroken = await this.#staysBroken(positionMs);
    if (requestId !== this.#requestId) return false;
    this.#judgedRequestId = null;
    return isBroken;
  }

  /** Every request reports from now on that it was superseded. */
  dispose(): void {
    this.#isDisposed = true;
    this.cancelActive();
  }

  /** A track that is refused waits for a login that is still to come, without a limit, and is asked for once more. */
  async #playOnceLoggedIn(command: PlaybackSessionCommand, request: PlayRequest): Promise<PlaybackSelection> {
    const { clock, budget } = this.#options;
    const play = () => this.#play(command, request, new PlaybackDeadline(clock, budget));
    try {
      return await play();
    } catch (error) {
      if (request.abortedBy) throw error;
      const hasLogin = await request.step('login', this.#streams.waitForLogin(command.track, error));
      if (!hasLogin) throw error;
      log.info(`Asking again with the login that has come: ${command.track.title}`);
      return play();
    }
  }

  /**
   * When the stream can't be opened, its address is asked for anew if it was remembered. One that is refused is followed
   * by the next that its service has, and whatever else fails by one alternative.
   */
  async #play(
    command: PlaybackSessionCommand,
    request: PlayRequest,
    deadline: PlaybackDeadline,
    refused: AudioStreamResult | null = null,
  ): Promise<PlaybackSelection> {
    const { track, persist } = command;
    log.debug(`Selecting playback for: ${track.title}`);
    const selection = await deadline.within('streamResolution', () =>
      request.step('playback selection', this.#streams.selectPlayback(track, persist, request.signal, refused)),
    );
    try {
      await this.#handOff(selection, command, request, deadline);
      return selection;
    } catch (error) {
      // Another stream does not bring back a request that has ended, or an output device.
      if (request.abortedBy || isOutputDeviceFailure(error)) throw error;
      const { streamResult, isRemembered } = selection;
      // Services give their addresses to one network only. A server that is silent has cost too much time already.
      const isOutdated = isRemembered && !(error instanceof PlaybackTimeoutException);
      if (isOutdated || (streamResult?.afterRefusal && isRefusal(error))) {
        log.info(`Asking anew for a stream whose address fails: ${track.title}`);
        this.#streams.invalidateResolvedStream(track);
        return this.#play(command, request, deadline, isOutdated ? null : streamResult);
      }
      const alternative = await this.#playAlternative(selection.media, command, request, deadline);
      if (!alternative) throw error;
      return alternative;
    }
  }

  async #handOff(
    { media }: PlaybackSelection,
    { positionMs, play }: PlaybackSessionCommand,
    request: PlayRequest,
    deadline: PlaybackDeadline,
  ): Promise<void> {
    const { title, sourceType } = media.track;
    const kind = media.type === 'local' ? 'downloaded' : 'stream';
    log.debug(`Playing track: ${title}, URL type: ${kind}, source: ${sourceType}`);
    const open = (step: string, operation: () => Promise<unknown>) =>
      deadline.within('mediaOpen', () => request.step(step, operation()));

    if (play && positionMs === 0) {
      await open('playback handoff', () =>
        media.type === 'local' ? this.#audio.playFile(media.path) : this.#audio.playUrl(media.url, media.headers),
      );
      return;
    }
    await open('playback handoff', () =>
      media.type === 'local' ? this.#audio.setFile(media.path) : this.#audio.setUrl(media.url, media.headers),
    );
    if (positionMs > 0) await open('seek', () => this.#audio.seekTo(positionMs));
    if (play) await open('resume', () => this.#audio.play());
  }

  /** Null when there is no other stream, or when it does not play either. */
  async #playAlternative(
    failed: PreparedPlaybackMedia,
    command: PlaybackSessionCommand,
    request: PlayRequest,
    deadline: PlaybackDeadline,
  ): Promise<PlaybackSelection | null> {
    const { track } = failed;
    const location = failed.type === 'local' ? failed.path : failed.url;
    log.info(
      `Attempting manager-selected fallback playback for: ${track.title} (failed URL: ${location.slice(0, 80)})`,
    );
    try {
      const selection = await deadline.within('streamResolution', () =>
        request.step('fallback selection', this.#streams.selectFallbackPlayback(track, location, request.signal)),
      );
      if (selection) await this.#handOff(selection, command, request, deadline);
      return selection;
    } catch (error) {
      if (!request.abortedBy) log.error(`Manager-selected fallback playback failed for: ${track.title}`, error);
      return null;
    }
  }

  async #staysBroken(positionMs: number): Promise<boolean> {
    await this.#options.clock.delay(RECOVERY_GRACE_MS);
    const hasRecovered = this.#audio.isPlaying && this.#audio.positionMs > positionMs + RECOVERY_PROGRESS_MS;
    log.debug(hasRecovered ? 'Media open error recovered by backend' : 'Media open error did not recover');
    return !hasRecovered;
  }
}

function isOutputDeviceFailure(error: unknown): boolean {
  return error instanceof StreamOpenFailedException && error.reason.type === 'OutputDeviceFailed';
}

function isRefusal(error: unknown): boolean {
  return error instanceof StreamOpenFailedException && error.reason.type === 'ServerRefused';
}

/** A request while it loads. */
class PlayRequest {
  latestStep = '';
  /** Runs while it is not clear whether the back end gets over an error that it reported. */
  judgement: Promise<void> | null = null;
  readonly #stop = new AbortController();
  readonly #aborted = new Promise((resolve) => this.signal.addEventListener('abort', resolve));

  get signal(): AbortSignal {
    return this.#stop.signal;
  }

  /** The first reason counts. */
  get abortedBy(): Error | null {
    return this.signal.reason ?? null;
  }

  abort(reason: Error): void {
    this.#stop.abort(reason);
  }

  /** Every wait of a request goes through here: it fails as soon as the request is aborted. */
  async step<T>(name: string, operation: Promise<T>): Promise<T> {
    this.latestStep = name;
    operation.catch((error) => {
      if (this.abortedBy) log.error(`The ${name} failed after its request had ended`, error);
    });
    await Promise.race([operation, this.#aborted]);
    if (this.abortedBy) throw this.abortedBy;
    return operation;
  }
}
