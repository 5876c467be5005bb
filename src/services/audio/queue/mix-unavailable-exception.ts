import type { UserFacingFailure } from '../../../core/errors/user-message';
import { t } from '../../../i18n/texts';

/** The service has no tracks for a Mix. */
export class MixUnavailableException extends Error implements UserFacingFailure {
  override readonly name = 'MixUnavailableException';

  get userMessage(): string {
    return t.library.main.cannotLoadMix;
  }
}
