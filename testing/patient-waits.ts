import { vi } from 'vitest';
import { PATIENCE_MS } from './patience';

// These have a limit of their own, of one second, which no setting reaches.
const { waitFor, waitUntil } = vi;
vi.waitFor = (callback, options = PATIENCE_MS) => waitFor(callback, options);
vi.waitUntil = (callback, options = PATIENCE_MS) => waitUntil(callback, options);
