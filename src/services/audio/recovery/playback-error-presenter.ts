import { classifyHttpError, isHttpError } from '../../../core/errors/classify-http-error';
import { sourceErrorReason } from '../../../core/errors/user-message';
import { Logger } from '../../../core/logging/logger';
import type { Track } from '../../../data/models/track';
import { SourceApiException } from '../../../data/sources/source-api-exception';
import { t } from '../../../i18n/texts';
import { StreamOpenFailedException } from '../back-ends/audio-service';
import type { PlaybackEndReason } from '../back-ends/playback-end-reason';
import { PlaybackTimeoutException } from '../playback/playback-timeout';

const log = new Logger('PlaybackErrorPresenter');

/**
 * What kept a track from playing: nobody gets it any more; something else of its own, so that another one may well play;
 * a line that was lost or never came about, be it to the track's server only; a server that fails all the time; or a
 * refusal that may befall others too.
 */
export type PlaybackTrouble = 'gone' | 'track' | 'line' | 'outage' | 'refusal';

/** Judges the failures of playback for everybody who handles them, and words them. */
export const PlaybackErrorPresenter = {
  /** Whether another try may succeed. A time-out has used up its time already. */
  isRetryable(error: unknown): boolean {
    if (error instanceof PlaybackTimeoutException) return false;
    if (error instanceof SourceApiException) return error.isOutage || ['network', 'timeout'].includes(error.kind);
    if (error instanceof StreamOpenFailedException) return error.reason.type === 'TransportFailed';
    if (isHttpError(error)) return ['network', 'timeout'].includes(classifyHttpError(error).kind);
    log.warning(`Unclassified playback error, not retrying: ${error}`);
    return false;
  },

  /** Why a track doesn't play after all retries. */
  lastingTrouble(error: unknown): { readonly trouble: PlaybackTrouble; readonly reason: string } {
    if (error instanceof SourceApiException && error.isOutage) {
      return { trouble: 'outage', reason: sourceErrorReason(error) };
    }
    if (error instanceof StreamOpenFailedException && 'kind' in error.reason && error.reason.kind === 'busy') {
      return { trouble: 'outage', reason: t.error.serverErrorSubtitle };
    }
    return { trouble: 'line', reason: t.audio.sourceErrorNetwork };
  },

  /** Of a failure after which nothing more is tried. */
  troubleOf(error: unknown): PlaybackTrouble {
    if (error instanceof PlaybackTimeoutException) return 'line';
    if (error instanceof SourceApiException) {
      if (!error.concernsTrack) return 'refusal';
      return ['unavailable', 'geoRestricted', 'vipRequired'].includes(error.kind) ? 'gone' : 'track';
    }
    const isBroken =
      error instanceof StreamOpenFailedException && ['MediaUnopenable', 'DecoderFailed'].includes(error.reason.type);
    return isBroken ? 'track' : 'refusal';
  },

  /** Of a medium that played, and broke off at the same place again with a fresh stream. */
  troubleOfMedium({ type }: PlaybackEndReason): PlaybackTrouble {
    return type === 'ServerRefused' ? 'refusal' : 'track';
  },

  /** `reason` is one of the short texts for a kind of failure. */
  cannotPlay({ title }: Pick<Track, 'title'>, reason: string | null, skipped: boolean): string {
    if (reason === null) return skipped ? t.audio.cannotPlaySkipped({ title }) : t.audio.playbackFailedTrack({ title });
    return skipped ? t.audio.cannotPlaySkippedReason({ title, reason }) : t.audio.cannotPlayReason({ title, reason });
  },
};
