import { Logger } from '../../../core/logging/logger';
import type { Track } from '../../../data/models/track';
import type { AudioStreamResult } from '../../../data/sources/capabilities';
import type { Clock } from '../../../platform/clock';
import { platformProvider } from '../../../platform-provider';
import { provider } from '../../../state/provider';
import { prepareMediaRequest } from './media-handoff';
import type { PreparedPlaybackMedia } from './prepared-playback-media';
import {
  type RemoteStreamResolution,
  type StreamResolutionService,
  streamResolutionServiceProvider,
} from './stream-resolution-service';

const log = new Logger('AudioStreamManager');

export interface PlaybackSelection {
  readonly media: PreparedPlaybackMedia;
  /** Null for a downloaded file. */
  readonly streamResult: AudioStreamResult | null;
  /** The address was looked up earlier, perhaps from another network. */
  readonly isRemembered: boolean;
}

/** What playback asks of streams. */
export type PlaybackStreams = Pick<
  AudioStreamManager,
  'selectPlayback' | 'selectFallbackPlayback' | 'waitForLogin' | 'prefetchTrack' | 'invalidateResolvedStream'
>;

/** Turns what resolution found into media that a back end can open. */
export class AudioStreamManager {
  readonly #resolution: StreamResolutionService;
  readonly #clock: Clock;

  constructor(resolution: StreamResolutionService, clock: Clock) {
    this.#resolution = resolution;
    this.#clock = clock;
  }

  get downloadPathsChangedStream() {
    return this.#resolution.downloadPathsChangedStream;
  }

  get termsStored() {
    return this.#resolution.termsStored;
  }

  async selectPlayback(track: Track, persist: boolean, isWanted?: () => boolean): Promise<PlaybackSelection> {
    const startMs = this.#clock.elapsedMs();
    const resolved = await this.#resolution.resolvePrimary(track, persist, 'playback', isWanted);
    const tookMs = Math.round(this.#clock.elapsedMs() - startMs);
    log.debug(`Playback selection ready for ${track.groupKey} in ${tookMs}ms (${resolved.type})`);
    if (resolved.type === 'remote') return remoteSelection(resolved);
    const media = { type: 'local', path: resolved.path, track: resolved.track } as const;
    return { media, streamResult: null, isRemembered: false };
  }

  /** What to play instead of an address or file that failed; null when there is nothing else. */
  async selectFallbackPlayback(
    track: Track,
    failedUrl: string,
    isWanted?: () => boolean,
  ): Promise<PlaybackSelection | null> {
    const resolved = await this.#resolution.resolveFallback(track, failedUrl, isWanted);
    if (!resolved) {
      log.warning(`No fallback playback selection for ${track.groupKey}`);
      return null;
    }
    log.info(`Falling back to an alternative stream for ${track.groupKey}`);
    return remoteSelection(resolved);
  }

  waitForLogin(track: Track, failure: unknown): Promise<boolean> {
    return this.#resolution.waitForLogin(track, failure);
  }

  prefetchTrack(track: Track): Promise<void> {
    return this.#resolution.prefetchTrack(track);
  }

  invalidateResolvedStream(track: Track): void {
    this.#resolution.invalidateStream(track);
  }
}

export const audioStreamManagerProvider = provider(
  'audioStreamManager',
  (ref) => new AudioStreamManager(ref.watch(streamResolutionServiceProvider), ref.watch(platformProvider).clock),
);

function remoteSelection({ track, stream, isRemembered }: RemoteStreamResolution): PlaybackSelection {
  const { sourceType } = track;
  const { url, headers } = prepareMediaRequest({ sourceType, url: stream.url, userAgent: stream.userAgent });
  return { media: { type: 'remote', url, headers, track }, streamResult: stream, isRemembered };
}
