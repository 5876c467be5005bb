import type { UserFacingFailure } from './user-message';

/** An error whose message is localised and shown to the user. A plain `Error` shows as "Unknown error". */
export class UserFacingError extends Error implements UserFacingFailure {
  override readonly name: string = 'UserFacingError';

  get userMessage(): string {
    return this.message;
  }
}
