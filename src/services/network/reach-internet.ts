import type { Http } from '../../platform/http';
import type { System } from '../../platform/system';

/** Names of public resolvers, two with worldwide reach and one in mainland China. */
const hosts = ['one.one.one.one', 'dns.google', 'dns.alidns.com'];
const LOOK_UP_TIMEOUT_MS = 5000;
/** Of every service, as some networks let people through to one only. */
const pages = ['https://www.bilibili.com/', 'https://www.youtube.com/', 'https://music.163.com/'];
const ANSWER_TIMEOUT_MS = 10_000;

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

/** Tells more than names do, which a router still knows for minutes after it has lost its line. */
export async function doesAnyServiceAnswer(http: Http): Promise<boolean> {
  const timeouts = { connectTimeoutMs: ANSWER_TIMEOUT_MS, receiveTimeoutMs: ANSWER_TIMEOUT_MS };
  const answers = pages.map((url) => http.bytes({ url, method: 'HEAD', maximumRedirects: 0, ...timeouts }));
  return Promise.any(answers).then(
    () => true,
    () => false,
  );
}
