import { mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { fileKeyStore, type KeyStore, loadKey } from './secret-key';
import { HostSecrets } from './secrets';

let folder: string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'qor-secrets-'));
});

afterEach(() => rm(folder, { recursive: true }));

const open = (key = Buffer.alloc(32, 1)) => new HostSecrets(folder, async () => key);

it('keeps values through a restart, in the clear nowhere', async () => {
  await Promise.all([open().write('login', 'SESSDATA=abc')]);
  const secrets = open();
  await Promise.all([secrets.write('key', 'sk-1'), secrets.write('key2', 'sk-2'), secrets.delete('key2')]);
  expect([await open().read('login'), await open().read('key'), await open().read('key2')]).toEqual([
    'SESSDATA=abc',
    'sk-1',
    null,
  ]);
  expect(await readFile(join(folder, 'secrets.json'), 'utf8')).not.toMatch(/SESSDATA|sk-1/);
  if (process.platform !== 'win32') expect((await stat(join(folder, 'secrets.json'))).mode & 0o077).toBe(0);
});

it('never takes a store that cannot be read for an empty one', async () => {
  await open().write('login', 'abc');
  await expect(open(Buffer.alloc(32, 2)).read('login')).rejects.toMatchObject({
    failure: 'secureStorage',
    operation: 'read',
  });
  await writeFile(join(folder, 'secrets.json'), '{"login":');
  await expect(open().read('login')).rejects.toMatchObject({ failure: 'secureStorage' });
  await expect(open().write('other', 'x')).rejects.toMatchObject({ operation: 'write' });
  expect(await readFile(join(folder, 'secrets.json'), 'utf8')).toBe('{"login":');
});

it('takes the key of the keyring, and an owner-only file without one', async () => {
  let stored: Buffer | null = null;
  const keyring: KeyStore = {
    read: async () => stored,
    write: async (key) => {
      stored = key;
    },
  };
  const warn = vi.fn();
  const file = fileKeyStore(folder);
  const first = await loadKey(async () => keyring, file, warn);
  expect(await loadKey(async () => keyring, file, warn)).toEqual(first);
  expect([await file.read(), warn.mock.calls.length]).toEqual([null, 0]);

  const locked = () => Promise.reject(new Error('no keyring'));
  const second = await loadKey(locked, file, warn);
  // The keyring is back, but what the file's key encrypted must stay readable.
  expect(await loadKey(async () => keyring, file, warn)).toEqual(second);
  expect(warn).toHaveBeenCalledTimes(1);
});
