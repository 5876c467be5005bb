import type { Platform } from './platform/platform';
import { provider } from './state/provider';

/** Given to the container at start-up. */
export const platformProvider = provider<Platform>('platform', () => {
  throw new Error('The container was made without a platform');
});
