import type { System } from '../../platform/system';

/** Names of public resolvers, two with worldwide reach and one in mainland China. */
const hosts = ['one.one.one.one', 'dns.google', 'dns.alidns.com'];
const LOOK_UP_TIMEOUT_MS = 5000;

/** Judges by whether any of the names can be looked up, whatever the system says of its network. */
export async function canReachInternet(system: System): Promise<boolean> {
  for (const host of hosts) {
    try {
      await system.lookUpHost(host, LOOK_UP_TIMEOUT_MS);
      return true;
    } catch {
      // The next one may answer.
    }
  }
  return false;
}
