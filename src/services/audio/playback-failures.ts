import { Logger } from '../../core/logging/logger';
import { t } from '../../i18n/texts';
import type { PlaybackStreams } from './audio-stream-manager';
import type { PlaybackEndReason } from './playback-end-reason';
import {
  MAXIMUM_RETRIES,
  type PlaybackRecoveryCoordinator,
  type PlaybackRecoveryEvent,
} from './playback-recovery-coordinator';
import type { PlayerStatus } from './player-status';
import type { QueuePlayer } from './queue-player';
import { isSamePlace } from './same-place';
import type { TrackEnd } from './track-end';
import type { TrackPlayer } from './track-player';

const log = new Logger('PlaybackFailures');

export interface PlaybackFailuresOptions {
  readonly streams: PlaybackStreams;
  readonly player: TrackPlayer;
  readonly queuePlayer: QueuePlayer;
  readonly trackEnd: TrackEnd;
  readonly recovery: PlaybackRecoveryCoordinator;
  readonly status: PlayerStatus;
  /** Whether the machine reaches the internet at all. */
  readonly isOnline: () => boolean;
}

/** What is done when a track breaks down while it plays. */
export class PlaybackFailures {
  readonly #options: PlaybackFailuresOptions;

  constructor(options: PlaybackFailuresOptions) {
    this.#options = options;
  }

  /** The connection broke. */
  async onTransportFailure(reason: Extract<PlaybackEndReason, { type: 'TransportFailed' }>): Promise<void> {
    const { player, recovery, status, streams } = this.#options;
    const { track } = status;
    if (!track) return;
    if (player.isLoading) {
      player.failLoading(reason);
      return;
    }
    log.warning(`Network error detected during playback: ${track.title} (${reason.kind}: ${reason.raw})`);
    streams.invalidateResolvedStream(track);
    const { positionMs } = status.state;
    const { playing } = player;
    const isOurs = await player.halt();
    // Nobody listens to a paused track: it is loaded anew when it is to go on.
    if (isOurs && !playing.isPaused) recovery.onBackendNetworkError(track, positionMs);
  }

  /** The stream ended before its time, as it does when a server hangs up. */
  async onPrematureEnd({ atMs, expectedMs }: Extract<PlaybackEndReason, { type: 'EndedPrematurely' }>): Promise<void> {
    const { player, recovery, status, streams, trackEnd } = this.#options;
    const { track } = status;
    if (!track || !trackEnd.isExpected) return;
    if (isSamePlace(player.playing.endedEarlyAtMs, atMs)) {
      log.debug(`The track has no more than ${atMs}ms, whatever its stated length: ${track.title}`);
      await trackEnd.onCompleted();
      return;
    }
    log.warning(`Track ended before its natural end; scheduling retry: at=${atMs}, expected=${expectedMs}`);
    player.playing.endedEarlyAtMs = atMs;
    streams.invalidateResolvedStream(track);
    status.change({ positionMs: atMs });
    if (await player.halt()) recovery.scheduleRetry(track, atMs);
  }

  /** The medium can't be opened or decoded, but the back end may get over it. */
  async onMediaOpenFailure(reason: Extract<PlaybackEndReason, { type: 'MediaUnopenable' | 'DecoderFailed' }>) {
    const { player, trackEnd } = this.#options;
    // A connection that broke meanwhile has its own recovery.
    if ((await player.onMediaOpenError(reason)) && trackEnd.isExpected) await this.#renewStream(null);
  }

  /** The back end waits for data and says nothing more: that is all that some show of a lost network. */
  async onBufferStarvation(): Promise<void> {
    if (this.#options.trackEnd.isExpected) await this.#renewStream(t.audio.sourceErrorTimeout);
  }

  /** Addresses of streams expire, and servers fail: a fresh stream is worth one try at each place. */
  async #renewStream(reason: string | null): Promise<void> {
    const { player, queuePlayer, status, streams } = this.#options;
    const { track } = status;
    if (!track) return;
    const { positionMs } = status.state;
    streams.invalidateResolvedStream(track);
    if (isSamePlace(player.playing.renewedAtMs, positionMs)) {
      if (await player.halt()) await queuePlayer.giveUp(track, reason);
      return;
    }
    log.warning(`Asking for a fresh stream of ${track.title}`);
    player.playing.renewedAtMs = positionMs;
    await queuePlayer.settle(track, await player.retry(track));
  }

  async onRecoveryEvent(event: PlaybackRecoveryEvent): Promise<void> {
    const { queuePlayer, status, isOnline } = this.#options;
    status.change(event.state);
    if (event.kind === 'retryScheduled') {
      log.info(`Scheduling retry ${event.state.retryAttempt + 1}/${MAXIMUM_RETRIES} for: ${event.track.title}`);
    } else if (event.kind === 'retryExhausted') {
      log.info(`Max retry attempts reached for: ${event.track.title}`);
      // Without a network the next track would fare no better, and its return brings this one back.
      if (isOnline() && queuePlayer.canPassOver) await queuePlayer.giveUp(event.track, t.audio.sourceErrorNetwork);
    } else if (event.kind === 'recoveryFailedNonRetryable') {
      await queuePlayer.settle(event.track, event.result);
    }
  }
}
