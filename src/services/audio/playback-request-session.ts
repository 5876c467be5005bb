import { Logger } from '../../core/logging/logger';
import type { Track } from '../../data/models/track';
import type { Clock } from '../../platform/clock';
import { type QorAudioService, StreamOpenFailedException } from './audio-service';
import type { PlaybackSelection, PlaybackStreams } from './audio-stream-manager';
import type { PlaybackSessionResult } from './playback-session-result';
import { PlaybackDeadline, type PlaybackTimeoutBudget, PlaybackTimeoutException } from './playback-timeout';
import type { PreparedPlaybackMedia } from './prepared-playback-media';

const log = new Logger('PlaybackRequestSession');

/** How long the back end may take to get over a medium that it could not open. */
const RECOVERY_GRACE_MS = 2000;
const RECOVERY_PROGRESS_MS = 500;

export interface PlaybackSessionCommand {
  readonly track: Track;
  /** Keep the resolved stream with the stored track. */
  readonly persist: boolean;
}

export interface PlaybackRestoreCommand {
  readonly track: Track;
  readonly positionMs: number;
  readonly play: boolean;
}

export interface PlaybackSessionOptions {
  readonly audio: QorAudioService;
  readonly streams: PlaybackStreams;
  readonly clock: Clock;
  readonly budget: PlaybackTimeoutBudget;
  /** Told of a request before it does anything. */
  readonly onLoading: () => void;
  /** Takes the back end from whoever else uses it; every request waits for it. */
  readonly beforePlayback: () => Promise<void>;
  /** Told of a medium that broke down while it played. */
  readonly onMediaFailed: () => void;
}

/** The road from a track to a back end that plays it. One request runs at a time: a newer one ends the older. */
export class PlaybackRequestSession {
  readonly #options: PlaybackSessionOptions;
  readonly #audio: QorAudioService;
  readonly #streams: PlaybackStreams;
  #requestId = 0;
  #isDisposed = false;
  #loading: PlayRequest | null = null;
  /** What broke down while it played, until it is clear whether the back end gets over it. */
  #brokenMedium: object | null = null;

  constructor(options: PlaybackSessionOptions) {
    this.#options = options;
    this.#audio = options.audio;
    this.#streams = options.streams;
  }

  /** Changes with every request and every cancel. */
  get currentRequestId(): number {
    return this.#requestId;
  }

  /** Plays a track from its start. When its stream can't be opened, one alternative is tried. */
  start({ track, persist }: PlaybackSessionCommand): Promise<PlaybackSessionResult> {
    return this.#run('Play request', async (request, deadline) => {
      log.debug(`Selecting playback for: ${track.title}`);
      const selection = await deadline.within('streamResolution', () =>
        request.step('playback selection', this.#streams.selectPlayback(track, persist)),
      );
      try {
        await this.#handOff(request, deadline, selection, 'playback handoff');
        return selection;
      } catch (error) {
        // Another stream does not bring back a request that was overtaken, or an output device.
        if (!request.isCurrent || isOutputDeviceFailure(error)) throw error;
        const alternative = await this.#playAlternative(request, deadline, selection.media);
        if (!alternative) throw error;
        return alternative;
      }
    });
  }

  /** Loads a track, goes to its position and, if asked, plays on from there. */
  restore({ track, positionMs, play }: PlaybackRestoreCommand): Promise<PlaybackSessionResult> {
    return this.#run('Queue restore request', async (request, deadline) => {
      log.debug(`Restoring queue track: ${track.title}`);
      const selection = await deadline.within('streamResolution', () =>
        request.step('playback selection', this.#streams.selectPlayback(track, true)),
      );
      const open = (step: string, operation: () => Promise<unknown>) =>
        deadline.within('mediaOpen', () => request.step(step, operation()));
      const { media } = selection;
      await open('playback handoff', () =>
        media.type === 'local' ? this.#audio.setFile(media.path) : this.#audio.setUrl(media.url, media.headers),
      );
      if (positionMs > 0) await open('seek', () => this.#audio.seekTo(positionMs));
      if (play) await open('resume', () => this.#audio.play());
      return selection;
    });
  }

  /** Supersedes the request that loads, if any. */
  cancelActive(): void {
    this.#requestId += 1;
    this.#loading?.overtake();
    this.#loading = null;
    this.#brokenMedium = null;
  }

  /**
   * The back end could not open or decode its medium. That counts only when it does not play on by itself:
   * then it is stopped, and the loading request or `onMediaFailed` tells of it.
   */
  async onMediaOpenError(message: string, positionMs: number): Promise<void> {
    const request = this.#loading;
    if (request) {
      request.hasBrokenMedium ??= this.#judgeWhileLoading(request, message, positionMs);
      await request.hasBrokenMedium;
    } else if (!this.#brokenMedium) {
      await this.#judgeWhilePlaying(message, positionMs);
    }
  }

  /** Every request reports from now on that it was superseded. */
  dispose(): void {
    this.#isDisposed = true;
    this.cancelActive();
  }

  async #run(
    label: string,
    play: (request: PlayRequest, deadline: PlaybackDeadline) => Promise<PlaybackSelection>,
  ): Promise<PlaybackSessionResult> {
    this.cancelActive();
    const requestId = this.#requestId;
    if (this.#isDisposed) return { kind: 'superseded', requestId };
    const request = new PlayRequest();
    this.#loading = request;
    this.#options.onLoading();

    let result: PlaybackSessionResult;
    try {
      await request.step('radio stop', this.#options.beforePlayback());
      await request.step('player stop', this.#audio.stop());
      const { media, streamResult } = await play(
        request,
        new PlaybackDeadline(this.#options.clock, this.#options.budget),
      );
      result = { kind: 'completed', requestId, track: media.track, streamResult };
    } catch (error) {
      result = { kind: 'failed', requestId, error };
    }
    const hasBrokenMedium = request.hasBrokenMedium !== null && (await request.hasBrokenMedium);
    if (hasBrokenMedium) result = { kind: 'terminalMediaOpenError', requestId };
    else if (!request.isCurrent) {
      log.debug(`${label} ${requestId} superseded after ${request.latestStep}, aborting`);
      return { kind: 'superseded', requestId };
    }
    this.#loading = null;
    // The medium may open late, when the person was already told that it does not play.
    if (result.kind === 'failed' && result.error instanceof PlaybackTimeoutException) void this.#stopAfterFailure();
    return result;
  }

  async #handOff(
    request: PlayRequest,
    deadline: PlaybackDeadline,
    { media }: PlaybackSelection,
    step: string,
  ): Promise<void> {
    const { title, sourceType } = media.track;
    const kind = media.type === 'local' ? 'downloaded' : 'stream';
    log.debug(`Playing track: ${title}, URL type: ${kind}, source: ${sourceType}`);
    await deadline.within('mediaOpen', () =>
      request.step(
        step,
        media.type === 'local' ? this.#audio.playFile(media.path) : this.#audio.playUrl(media.url, media.headers),
      ),
    );
  }

  /** Null when there is no other stream, or when it does not play either. */
  async #playAlternative(
    request: PlayRequest,
    deadline: PlaybackDeadline,
    failed: PreparedPlaybackMedia,
  ): Promise<PlaybackSelection | null> {
    const { track } = failed;
    const location = failed.type === 'local' ? failed.path : failed.url;
    log.info(
      `Attempting manager-selected fallback playback for: ${track.title} (failed URL: ${location.slice(0, 80)})`,
    );
    try {
      const selection = await deadline.within('streamResolution', () =>
        request.step('fallback selection', this.#streams.selectFallbackPlayback(track, location)),
      );
      if (selection) await this.#handOff(request, deadline, selection, 'fallback handoff');
      return selection;
    } catch (error) {
      if (request.isCurrent) log.error(`Manager-selected fallback playback failed for: ${track.title}`, error);
      return null;
    }
  }

  async #judgeWhileLoading(request: PlayRequest, message: string, positionMs: number): Promise<boolean> {
    if ((await this.#recovers(message, positionMs)) || !request.isCurrent) return false;
    log.warning(`Media open error did not recover: ${message}`);
    request.overtake();
    await this.#stopAfterFailure();
    return this.#loading === request;
  }

  async #judgeWhilePlaying(message: string, positionMs: number): Promise<void> {
    const medium = {};
    this.#brokenMedium = medium;
    const hasRecovered = await this.#recovers(message, positionMs);
    if (this.#brokenMedium !== medium) return;
    if (!hasRecovered) {
      log.warning(`Post-handoff media open error did not recover: ${message}`);
      await this.#stopAfterFailure();
      if (this.#brokenMedium !== medium) return;
      this.#options.onMediaFailed();
    }
    this.#brokenMedium = null;
  }

  async #recovers(message: string, positionMs: number): Promise<boolean> {
    await this.#options.clock.delay(RECOVERY_GRACE_MS);
    const hasRecovered = this.#audio.isPlaying && this.#audio.positionMs > positionMs + RECOVERY_PROGRESS_MS;
    if (hasRecovered) log.debug(`Media open error recovered by backend: ${message}`);
    return hasRecovered;
  }

  async #stopAfterFailure(): Promise<void> {
    try {
      await this.#audio.stop();
    } catch (error) {
      log.error('Failed to stop player after media open error', error);
    }
  }
}

function isOutputDeviceFailure(error: unknown): boolean {
  return error instanceof StreamOpenFailedException && error.reason.type === 'OutputDeviceFailed';
}

/** A request while it loads. It is current until something overtakes it. */
class PlayRequest {
  isCurrent = true;
  latestStep = '';
  /** What comes of an error that the back end reported meanwhile. */
  hasBrokenMedium: Promise<boolean> | null = null;
  #signal = () => {};
  readonly #overtaken = new Promise<void>((resolve) => {
    this.#signal = resolve;
  });

  overtake(): void {
    this.isCurrent = false;
    this.#signal();
  }

  /** Every wait of a request goes through here: it fails as soon as the request is overtaken. */
  async step<T>(name: string, operation: Promise<T>): Promise<T> {
    this.latestStep = name;
    operation.catch((error) => {
      if (!this.isCurrent) log.error(`The ${name} failed after its request was superseded`, error);
    });
    await Promise.race([operation, this.#overtaken]);
    if (!this.isCurrent) throw new Error('The play request was superseded');
    return operation;
  }
}
