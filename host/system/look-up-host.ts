import { lookup, Resolver } from 'node:dns/promises';
import type { Timer } from '../../src/platform/clock';
import { startTimer } from '../../src/platform/start-timer';

export type LookUpHost = (name: string, timeoutMs: number) => Promise<string[]>;

/** The system's look-ups that are under way. */
const underWay = new Map<string, Promise<string[]>>();

/**
 * The addresses of a host, from whoever knows them first: the name servers or the system. On some machines Node.js
 * doesn't find the name servers, while every request, which asks the system, gets through.
 */
export async function lookUpHost(name: string, timeoutMs: number): Promise<string[]> {
  const resolver = new Resolver({ timeout: timeoutMs, tries: 1 });
  const answers = [resolver.resolve4(name), resolver.resolve6(name), askSystem(name)];
  let late: Timer | undefined;
  const timeout = new Promise<never>((_, reject) => {
    late = startTimer(timeoutMs, () => reject(new Error(`No answer for ${name} in time`)));
  });
  try {
    return await Promise.race([Promise.any(answers), timeout]);
  } finally {
    late?.cancel();
    resolver.cancel();
  }
}

/** It can't be cancelled and holds a thread until it ends, so whoever asks for the same name meanwhile joins it. */
function askSystem(name: string): Promise<string[]> {
  const joined = underWay.get(name);
  if (joined) return joined;
  const asked = lookup(name, { all: true })
    .then((found) => found.map(({ address }) => address))
    .finally(() => underWay.delete(name));
  underWay.set(name, asked);
  return asked;
}
