import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { readFile, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { RpcTarget } from 'capnweb';
import type { Secrets, SecureStorageFailure } from '../../src/platform/secrets';
import type { Warn } from '../system/warnings';
import type { SecretKeys } from './secret-key';
import { writeWhole } from './write-whole';

const CIPHER = 'aes-256-gcm';
const IV_BYTES = 12;
const TAG_BYTES = 16;

/** Each value is encrypted by itself, bound to its name, in one owner-only file. */
export class HostSecrets extends RpcTarget implements Secrets {
  readonly #path: string;
  readonly #loadKeys: () => Promise<SecretKeys>;
  readonly #warn: Warn;
  #keys: Promise<SecretKeys> | undefined;
  /** Changes happen one after the other, for each writes the whole file. */
  #last: Promise<unknown> = Promise.resolve();

  constructor(folder: string, loadKeys: () => Promise<SecretKeys>, warn: Warn) {
    super();
    this.#path = join(folder, 'secrets.json');
    this.#loadKeys = loadKeys;
    this.#warn = warn;
  }

  read(name: string): Promise<string | null> {
    return this.#run('read', async () => {
      const stored = (await this.#load())[name];
      return stored === undefined ? null : decryptWithAny(await this.#secretKeys(), name, stored);
    });
  }

  write(name: string, value: string): Promise<void> {
    return this.#run('write', async () => {
      const [key] = await this.#secretKeys();
      const stored = encrypt(key, name, value);
      await this.#save({ ...(await this.#loadToChange()), [name]: stored });
    });
  }

  delete(name: string): Promise<void> {
    return this.#run('delete', async () => {
      const { [name]: deleted, ...others } = await this.#loadToChange();
      if (deleted !== undefined) await this.#save(others);
    });
  }

  #run<T>(operation: SecureStorageFailure['operation'], action: () => Promise<T>): Promise<T> {
    const result = this.#last.then(action).catch((error: unknown) => {
      throw unavailable(operation, error);
    });
    this.#last = result.catch(() => {});
    return result;
  }

  #secretKeys(): Promise<SecretKeys> {
    this.#keys ??= this.#loadKeys().catch((error: unknown) => {
      this.#keys = undefined;
      throw error;
    });
    return this.#keys;
  }

  async #load(): Promise<Record<string, string>> {
    let text: string;
    try {
      text = await readFile(this.#path, 'utf8');
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return {};
      throw error;
    }
    const secrets: unknown = JSON.parse(text);
    if (typeof secrets !== 'object' || !secrets || Array.isArray(secrets)) throw new SyntaxError('No secrets by name');
    return secrets as Record<string, string>;
  }

  /** A damaged file is set aside, or nobody could ever log in again. */
  async #loadToChange(): Promise<Record<string, string>> {
    try {
      return await this.#load();
    } catch (error) {
      if (!(error instanceof SyntaxError)) throw error;
      const aside = `${this.#path}.${Date.now()}.damaged`;
      await rename(this.#path, aside);
      this.#warn(`The stored logins were damaged and are set aside as ${aside}`);
      return {};
    }
  }

  #save(secrets: Record<string, string>): Promise<void> {
    return writeWhole(this.#path, JSON.stringify(secrets));
  }
}

function encrypt(key: Buffer, name: string, value: string): string {
  const iv = randomBytes(IV_BYTES);
  const cipher = createCipheriv(CIPHER, key, iv).setAAD(Buffer.from(name));
  const encrypted = Buffer.concat([cipher.update(value, 'utf8'), cipher.final()]);
  return Buffer.concat([iv, cipher.getAuthTag(), encrypted]).toString('base64');
}

function decryptWithAny(keys: SecretKeys, name: string, stored: string): string {
  let failure: unknown;
  for (const key of keys) {
    try {
      return decrypt(key, name, stored);
    } catch (error) {
      failure = error;
    }
  }
  throw failure;
}

function decrypt(key: Buffer, name: string, stored: string): string {
  const bytes = Buffer.from(stored, 'base64');
  const decipher = createDecipheriv(CIPHER, key, bytes.subarray(0, IV_BYTES))
    .setAAD(Buffer.from(name))
    .setAuthTag(bytes.subarray(IV_BYTES, IV_BYTES + TAG_BYTES));
  return decipher.update(bytes.subarray(IV_BYTES + TAG_BYTES), undefined, 'utf8') + decipher.final('utf8');
}

/** Never holds the cause's own text, which might quote the file. */
function unavailable(operation: SecureStorageFailure['operation'], cause: unknown): SecureStorageFailure {
  const code = (cause as NodeJS.ErrnoException).code ?? 'damaged';
  const message = `The stored secrets can't be used (${operation}, ${code})`;
  return Object.assign(new Error(message), { failure: 'secureStorage' as const, operation, code });
}
