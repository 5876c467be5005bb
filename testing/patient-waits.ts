import { vi } from 'vitest';
import { PATIENCE_MS } from './patience';

// These have a limit of their own, of one second, which no setting reaches.
const { waitFor, waitUntil } = vi;
const patient = <Options extends object>(options: number | Options = PATIENCE_MS) =>
  typeof options === 'number' ? options : { timeout: PATIENCE_MS, ...options };
vi.waitFor = (callback, options) => waitFor(callback, patient(options));
vi.waitUntil = (callback, options) => waitUntil(callback, patient(options));
