import { randomBytes } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { writeWhole } from './write-whole';

/** Where the key of the secrets lies. */
export interface KeyStore {
  read(): Promise<Buffer | null>;
  write(key: Buffer): Promise<void>;
}

/** The system's keyring: unlocked by the person's login. */
export async function openKeyring(account: string): Promise<KeyStore> {
  const { Entry } = await import('@napi-rs/keyring');
  const entry = new Entry('QOR', account);
  return {
    async read() {
      const stored = entry.getPassword();
      return stored ? Buffer.from(stored, 'base64') : null;
    },
    async write(key) {
      entry.setPassword(key.toString('base64'));
    },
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
 * The key from the keyring, else from the file. A key that was put into the file stays there: the keyring may
 * only have been out of reach once, and what the file's key encrypted must stay readable.
 */
export async function loadKey(keyring: () => Promise<KeyStore>, file: KeyStore, warn: (text: string) => void) {
  const inFile = await file.read();
  if (inFile) return inFile;
  const key = randomBytes(32);
  try {
    const store = await keyring();
    const known = await store.read();
    if (known) return known;
    await store.write(key);
  } catch {
    warn('No keyring on this system: the key of the stored logins lies in a file that only its owner may read');
    await file.write(key);
  }
  return key;
}
