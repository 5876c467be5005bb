export interface KeyringRequest {
  readonly service: string;
  readonly account: string;
  /** To be stored; without it, the stored one is asked for. */
  readonly password?: string;
  /** Fails where a prompt would have to unlock the keyring. */
  readonly isQuiet?: boolean;
}

export type KeyringAnswer =
  { readonly password: string | null } | { readonly error: { readonly message: string; readonly code?: string } };

/** For one request, in a process of its own: a call that waits for the keyring's prompt can't be ended otherwise. */
process.once('disconnect', () => process.kill(process.pid));
process.once('message', async (request: KeyringRequest) => {
  let answer: KeyringAnswer;
  try {
    answer = { password: await ask(request) };
  } catch (error) {
    const { message, code } = error as NodeJS.ErrnoException;
    answer = { error: { message, ...(code && { code }) } };
  }
  process.send?.(answer);
});

async function ask({ service, account, password, isQuiet }: KeyringRequest): Promise<string | null> {
  const { AsyncEntry, findCredentialsAsync } = await import('@napi-rs/keyring');
  // A search shows no prompt, and fails while the keyring is locked. That of Windows never is.
  if (isQuiet && process.platform === 'linux') await findCredentialsAsync(service);
  // Without a Secret Service, Linux would offer the kernel's keyring, which forgets everything at a restart.
  const entry = new AsyncEntry(service, account, { linux: { store: 'secret-service' } });
  if (password === undefined) return entry.getPassword();
  await entry.setPassword(password);
  return password;
}
