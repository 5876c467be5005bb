import { fork } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { readFile, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Warn } from '../system/warnings';
import type { KeyringAnswer, KeyringRequest } from './keyring-process';
import { writeWhole } from './write-whole';

const KEY_BYTES = 32;
/** Names QOR in the keyring. */
const SERVICE = 'QOR';

/** Where a key of the secrets lies. */
export interface KeyStore {
  /** Null when it holds none. Fails while that can't be known, as it may hold one that must not be replaced. */
  read(): Promise<Buffer | null>;
  write(key: Buffer): Promise<void>;
}

/** The system's keyring: unlocked by the person's login, or by the prompt that a read of a locked one shows. */
export class SystemKeyring implements KeyStore {
  readonly #processFile: URL;
  readonly #account: string;
  readonly #closing = new AbortController();
  #failure: unknown = null;

  /** `processFile` is the built file that talks to the keyring. */
  constructor(processFile: URL, account: string) {
    this.#processFile = processFile;
    this.#account = account;
  }

  /** Shows one prompt: nobody who has closed it wants it again at each request. */
  async read(): Promise<Buffer | null> {
    // macOS shows one at every look, so its first answer holds until the next start.
    if (this.#failure && process.platform === 'darwin') throw this.#failure;
    try {
      const stored = await this.#ask({ isQuiet: this.#failure !== null });
      return stored ? Buffer.from(stored, 'base64') : null;
    } catch (error) {
      this.#failure = error;
      throw error;
    }
  }

  async write(key: Buffer): Promise<void> {
    await this.#ask({ password: key.toString('base64') });
  }

  /** Waits no longer for who has not answered the prompt. */
  close(): void {
    this.#closing.abort();
  }

  #ask(wish: Pick<KeyringRequest, 'password' | 'isQuiet'>): Promise<string | null> {
    const request: KeyringRequest = { service: SERVICE, account: this.#account, ...wish };
    const child = fork(fileURLToPath(this.#processFile), { signal: this.#closing.signal });
    return new Promise((resolve, reject) => {
      child.once('message', (answer: KeyringAnswer) => {
        if ('error' in answer) reject(Object.assign(new Error(answer.error.message), answer.error));
        else resolve(answer.password);
        child.disconnect();
      });
      child.once('disconnect', () => reject(new Error('The keyring gave no answer')));
      child.on('error', reject);
      child.send(request);
    });
  }
}

/** An owner-only file, for as long as there is no open keyring. */
export class KeyFile {
  readonly #path: string;
  readonly #warn: Warn;

  constructor(folder: string, warn: Warn) {
    this.#path = join(folder, 'secrets.key');
    this.#warn = warn;
  }

  async read(): Promise<Buffer | null> {
    try {
      const key = await readFile(this.#path);
      if (key.length === KEY_BYTES) return key;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
      throw error;
    }
    const aside = await setAside(this.#path);
    this.#warn(`The key of the stored logins was damaged and is set aside as ${aside}`);
    return null;
  }

  async make(): Promise<Buffer> {
    this.#warn(
      'This system has no open keyring: the key of the stored logins lies in a file that only its owner may read',
    );
    const key = randomBytes(KEY_BYTES);
    await this.write(key);
    return key;
  }

  write(key: Buffer): Promise<void> {
    return writeWhole(this.#path, key);
  }

  delete(): Promise<void> {
    return rm(this.#path, { force: true });
  }
}

/** The keyring's key, which is asked for until it is there: the keyring may be unlocked at any time. */
export class KeyringKey {
  readonly #keyring: KeyStore;
  #key: Buffer | null = null;
  #hasRefusedOne = false;

  constructor(keyring: KeyStore) {
    this.#keyring = keyring;
  }

  /** Null when the keyring holds none. Fails while there is no open keyring. */
  async read(): Promise<Buffer | null> {
    this.#key ??= await this.#keyring.read();
    return this.#key;
  }

  /**
   * Only for a keyring that holds none. Null when it takes none. It may show the person a prompt each time, so it is
   * asked again only for who has something to store.
   */
  async make({ toStore }: { toStore: boolean }): Promise<Buffer | null> {
    if (this.#hasRefusedOne && !toStore) return null;
    const key = randomBytes(KEY_BYTES);
    try {
      await this.#keyring.write(key);
      this.#key = key;
    } catch {
      this.#hasRefusedOne = true;
    }
    return this.#key;
  }
}

/** Keeps a damaged file for who may want to look at it, and makes room for a new one. */
export async function setAside(path: string): Promise<string> {
  const aside = `${path}.${Date.now()}.damaged`;
  await rename(path, aside);
  return aside;
}
