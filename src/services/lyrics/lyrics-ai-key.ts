import type { Secrets } from '../../platform/secrets';

const entry = 'lyrics_ai_api_key';

/** The key to the chat service that helps to find lyrics. It is shown and logged nowhere. */
export class LyricsAiKey {
  readonly #secrets: Secrets;

  constructor(secrets: Secrets) {
    this.#secrets = secrets;
  }

  /** Empty when there is none. */
  async read(): Promise<string> {
    return (await this.#secrets.read(entry))?.trim() ?? '';
  }

  /** Blank forgets it. */
  async save(key: string): Promise<void> {
    const text = key.trim();
    await (text === '' ? this.#secrets.delete(entry) : this.#secrets.write(entry, text));
  }
}
