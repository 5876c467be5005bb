import { randomBytes } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Warn } from '../system/warnings';
import { writeWhole } from './write-whole';

/** The first one encrypts, all of them decrypt. */
export type SecretKeys = readonly [Buffer, ...Buffer[]];

/** Where a key of the secrets lies. */
export interface KeyStore {
  read(): Promise<Buffer | null>;
  write(key: Buffer): Promise<void>;
}

/** The system's keyring: unlocked by the person's login. */
export async function openKeyring(account: string): Promise<KeyStore> {
  const { AsyncEntry } = await import('@napi-rs/keyring');
  // Without a Secret Service, Linux would offer the kernel's keyring, which forgets everything at a restart.
  const entry = new AsyncEntry('QOR', account, { linux: { store: 'secret-service' } });
  return {
    async read() {
      const stored = await entry.getPassword();
      return stored ? Buffer.from(stored, 'base64') : null;
    },
    write: (key) => entry.setPassword(key.toString('base64')),
  };
}

/** An owner-only file, for systems without a keyring. */
export function fileKeyStore(folder: string): KeyStore {
  const path = join(folder, 'secrets.key');
  return {
    async read() {
      try {
        return await readFile(path);
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
        throw error;
      }
    },
    write: (key) => writeWhole(path, key),
  };
}

/**
 * The key of the keyring. Without a keyring one is made in the file and encrypts from then on; what the keyring's
 * key encrypted can be read again when the keyring is back.
 */
export async function loadKeys(openKeyring: () => Promise<KeyStore>, file: KeyStore, warn: Warn): Promise<SecretKeys> {
  let keyring = await openKeyring().catch(() => null);
  const inKeyring = await keyring?.read().catch(() => {
    // Locked, perhaps. It may hold a key, which a new one must not replace.
    keyring = null;
    return null;
  });
  const inFile = await file.read();
  if (inFile) return inKeyring ? [inFile, inKeyring] : [inFile];
  return [inKeyring ?? (await makeKey(keyring, file, warn))];
}

async function makeKey(keyring: KeyStore | null, file: KeyStore, warn: Warn): Promise<Buffer> {
  const key = randomBytes(32);
  const isInKeyring = await keyring?.write(key).then(
    () => true,
    () => false,
  );
  if (!isInKeyring) {
    warn('This system has no open keyring: the key of the stored logins lies in a file that only its owner may read');
    await file.write(key);
  }
  return key;
}
