import { afterEach, expect, it, vi } from 'vitest';
import { SystemKeyring } from './secret-key';

const getPassword = vi.hoisted(() => vi.fn());

vi.mock('@napi-rs/keyring', () => ({
  AsyncEntry: class {
    getPassword = getPassword;
  },
  findCredentialsAsync: () => Promise.reject(new Error('The keyring is locked')),
}));

afterEach(() => vi.restoreAllMocks());

it.each(['linux', 'darwin'] as const)('shows one prompt on %s to who closes it', async (platform) => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue(platform);
  getPassword.mockReset().mockRejectedValue(new Error('The prompt was closed'));
  const keyring = new SystemKeyring('account');
  for (let request = 0; request < 3; request += 1) await expect(keyring.read()).rejects.toThrow('closed');
  expect(getPassword).toHaveBeenCalledOnce();
});
