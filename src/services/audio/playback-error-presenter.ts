import { classifyHttpError, isHttpError } from '../../core/errors/classify-http-error';
import { sourceErrorReason } from '../../core/errors/user-message';
import { Logger } from '../../core/logging/logger';
import type { Track } from '../../data/models/track';
import { SourceApiException } from '../../data/sources/source-api-exception';
import { t } from '../../i18n/texts';
import { StreamOpenFailedException } from './audio-service';
import { PlaybackTimeoutException } from './playback-timeout';

const log = new Logger('PlaybackErrorPresenter');

/** Judges the failures of playback for everybody who handles them, and words them. */
export const PlaybackErrorPresenter = {
  /** Whether another try may succeed. A time-out has used up its time already. */
  isRetryable(error: unknown): boolean {
    if (error instanceof PlaybackTimeoutException) return false;
    if (error instanceof SourceApiException) return error.kind === 'network' || error.kind === 'timeout';
    if (error instanceof StreamOpenFailedException) return error.reason.type === 'TransportFailed';
    if (isHttpError(error)) return ['network', 'timeout'].includes(classifyHttpError(error).kind);
    log.warning(`Unclassified playback error, not retrying: ${error}`);
    return false;
  },

  /** Whether the queue should go on without the track. */
  shouldSkipTrack({ kind }: SourceApiException): boolean {
    return kind === 'unavailable' || kind === 'geoRestricted' || kind === 'vipRequired';
  },

  cannotPlay({ title }: Track, error: SourceApiException, { skipped = false } = {}): string {
    const values = { title, reason: sourceErrorReason(error) };
    return skipped ? t.audio.cannotPlaySkippedReason(values) : t.audio.cannotPlayReason(values);
  },

  playbackFailed(error: SourceApiException): string {
    return t.audio.playbackFailed({ reason: sourceErrorReason(error) });
  },

  /** For a track that took too long to open, or whose stream ran dry. */
  timedOut({ title }: Track): string {
    return t.audio.cannotPlayReason({ title, reason: t.audio.sourceErrorTimeout });
  },

  unreachable({ title }: Track): string {
    return t.audio.cannotPlayReason({ title, reason: t.audio.sourceErrorNetwork });
  },
};
