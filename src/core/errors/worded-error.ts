import type { WordedFailure } from './user-message';

/** A failure whose message is a text for the person, in their language. A plain `Error` is told as "Unknown error". */
export class WordedError extends Error implements WordedFailure {
  override readonly name: string = 'WordedError';

  get userMessage(): string {
    return this.message;
  }
}
