import { classifyHttpError, isHttpError } from '../../../core/errors/classify-http-error';
import { Logger } from '../../../core/logging/logger';
import type { Track } from '../../../data/models/track';
import { SourceApiException } from '../../../data/sources/source-api-exception';
import { t } from '../../../i18n/texts';
import { StreamOpenFailedException } from '../back-ends/audio-service';
import { PlaybackTimeoutException } from '../playback/playback-timeout';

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

  /** `reason` is one of the short texts for a kind of failure. */
  cannotPlay({ title }: Pick<Track, 'title'>, reason: string | null, skipped: boolean): string {
    if (reason === null) return skipped ? t.audio.cannotPlaySkipped({ title }) : t.audio.playbackFailedTrack({ title });
    return skipped ? t.audio.cannotPlaySkippedReason({ title, reason }) : t.audio.cannotPlayReason({ title, reason });
  },
};
