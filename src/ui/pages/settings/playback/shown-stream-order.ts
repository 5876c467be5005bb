import type { StreamType } from '../../../../data/models/settings';

/** The types that a service offers, each once: in the stored order, and then those that are missing from it. */
export function shownStreamOrder(stored: readonly StreamType[], offered: readonly StreamType[]): StreamType[] {
  return [...new Set([...stored.filter((type) => offered.includes(type)), ...offered])];
}
