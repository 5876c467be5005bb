import { Logger } from '../../../core/logging/logger';
import { isSecureStorageFailure, type Secrets } from '../../../platform/secrets';

const log = new Logger('LyricsAiKey');

const keyEntry = 'lyrics_ai_api_key';
const serverEntry = 'lyrics_ai_api_key_server';

/**
 * The key to the chat service that helps to find lyrics. It is shown and logged nowhere, and it is given out only for
 * the server that it was entered for, however the endpoint has changed since.
 */
export class LyricsAiKey {
  readonly #secrets: Secrets;

  constructor(secrets: Secrets) {
    this.#secrets = secrets;
  }

  /** Empty when there is none for that endpoint's server. */
  async read(endpoint: string): Promise<string> {
    const key = await this.#secrets.read(keyEntry);
    return key && (await this.#secrets.read(serverEntry)) === serverOf(endpoint) ? key.trim() : '';
  }

  /** Blank forgets it. */
  async save(key: string, endpoint: string): Promise<void> {
    const text = key.trim();
    // First, so that a failure halfway leaves no key with the server of another.
    await this.#secrets.delete(serverEntry);
    if (text === '') return this.#secrets.delete(keyEntry);
    await this.#secrets.write(keyEntry, text);
    await this.#secrets.write(serverEntry, serverOf(endpoint));
  }

  forget(): Promise<void> {
    return this.save('', '');
  }

  /** Forgets a key that is not for that endpoint's server. The answer tells whether there was one. */
  async dropUnlessFor(endpoint: string): Promise<boolean> {
    if (!(await this.#secrets.read(keyEntry)) || (await this.read(endpoint)) !== '') return false;
    await this.forget();
    return true;
  }

  /** A key that was entered before any address belongs to the first one that the person enters. */
  async bindIfUnbound(endpoint: string): Promise<void> {
    if ((await this.#secrets.read(serverEntry)) === '') await this.#secrets.write(serverEntry, serverOf(endpoint));
  }
}

/** Null when the store of secrets can't be used: all else works without the key. */
export function unlessUnavailable<T>(use: Promise<T>): Promise<T | null> {
  return use.catch((error) => {
    if (!isSecureStorageFailure(error)) throw error;
    log.warning(`Lyrics AI key store unavailable: ${error}`);
    return null;
  });
}

/** Empty for a text that no request can be sent to. */
function serverOf(endpoint: string): string {
  const origin = URL.canParse(endpoint) ? new URL(endpoint).origin : '';
  return origin.startsWith('http') ? origin : '';
}
