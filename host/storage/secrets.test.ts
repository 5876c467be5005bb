import { mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { fileKeyStore, type KeyStore, loadKeys } from './secret-key';
import { HostSecrets } from './secrets';

let folder: string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'qor-secrets-'));
});

afterEach(() => rm(folder, { recursive: true }));

const open = (key = Buffer.alloc(32, 1)) => new HostSecrets(folder, async () => [key], vi.fn());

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
});

it.each([
  ['{"login":', 'write', 'new'],
  ['[]', 'write', 'new'],
  ['null', 'delete', null],
] as const)('cannot read the file %s, and sets it aside to %s', async (damaged, change, expected) => {
  await writeFile(join(folder, 'secrets.json'), damaged);
  const secrets = open();
  await expect(secrets.read('login')).rejects.toMatchObject({ failure: 'secureStorage', code: 'damaged' });
  await secrets[change]('login', 'new');
  expect(await secrets.read('login')).toBe(expected);
  const aside = (await readdir(folder)).find((name) => name.endsWith('.damaged')) ?? '';
  expect(await readFile(join(folder, aside), 'utf8')).toBe(damaged);
});

it('takes the key of the keyring, an owner-only file without one, and reads what either has encrypted', async () => {
  let stored: Buffer | null = null;
  const keyring: KeyStore = {
    read: async () => stored,
    write: async (key) => {
      stored = key;
    },
  };
  const warn = vi.fn();
  const file = fileKeyStore(folder);
  const secrets = (openKeyring: () => Promise<KeyStore>) =>
    new HostSecrets(folder, () => loadKeys(openKeyring, file, warn), warn);
  const withKeyring = async () => keyring;
  const withLockedKeyring = async () => ({ ...keyring, read: () => Promise.reject(new Error('locked')) });
  const withoutKeyring = () => Promise.reject(new Error('no keyring'));

  await secrets(withKeyring).write('old', '1');
  expect([await secrets(withKeyring).read('old'), await file.read(), warn.mock.calls.length]).toEqual(['1', null, 0]);

  const alone = secrets(withLockedKeyring);
  await expect(alone.read('old')).rejects.toMatchObject({ code: 'damaged' });
  await alone.write('new', '2');
  const together = secrets(withKeyring);
  expect([await together.read('old'), await together.read('new')]).toEqual(['1', '2']);
  expect(await secrets(withoutKeyring).read('new')).toBe('2');
  expect(warn).toHaveBeenCalledTimes(1);
});
