import { randomBytes, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage, OutgoingHttpHeaders } from 'node:http';
import type { WindowEntry } from '../window/window';

const ENTRANCE = '/enter';

/**
 * Any page of any site can send requests to a loopback port. This host answers only who knows its secret, from
 * its own origin: nobody else reaches the library, the files or the logins.
 */
export class Guard {
  readonly #secret = randomBytes(32).toString('base64url');
  readonly #host: string;
  /** Browsers give a cookie to every port of a host, so its name holds the port. */
  readonly #cookie: string;
  #windowHasCookie: Promise<void> = Promise.resolve();

  constructor(port: number) {
    this.#host = `127.0.0.1:${port}`;
    this.#cookie = `qor-${port}`;
  }

  get origin(): string {
    return `http://${this.#host}`;
  }

  /** The address that opens QOR in any browser of the person who started it. */
  get entrance(): string {
    return `${this.origin}${ENTRANCE}?secret=${this.#secret}`;
  }

  /**
   * For the browser that this program starts. Everybody on this machine can read how a program was started, so the
   * address holds no secret, and the cookie comes another way. The browser waits at the address until it has it.
   */
  get windowEntry(): WindowEntry {
    return { address: `${this.origin}${ENTRANCE}`, cookie: { name: this.#cookie, value: this.#secret } };
  }

  /** Has the window that this program opens wait for its cookie. */
  expectWindow(hasCookie: Promise<void>): void {
    this.#windowHasCookie = hasCookie;
  }

  /** How who comes to the entrance is sent on, or null. */
  async admit(request: IncomingMessage): Promise<OutgoingHttpHeaders | null> {
    const { pathname, searchParams } = targetOf(request);
    if (pathname !== ENTRANCE || request.headers.host !== this.#host) return null;
    const secret = searchParams.get('secret');
    if (secret === null) {
      await this.#windowHasCookie;
      return { location: '/' };
    }
    if (!this.#isSecret(secret)) return null;
    return { location: '/', 'set-cookie': `${this.#cookie}=${this.#secret}; Path=/; HttpOnly; SameSite=Strict` };
  }

  allows(request: IncomingMessage): boolean {
    const { host, origin, cookie = '' } = request.headers;
    const site = request.headers['sec-fetch-site'] ?? 'same-origin';
    const isOwn = host === this.#host && (origin === undefined || origin === this.origin);
    // Another port of this machine counts as the same site, so its requests carry the cookie too.
    return isOwn && (site === 'same-origin' || site === 'none') && this.#isSecret(cookieValue(cookie, this.#cookie));
  }

  /** Browsers always name the origin of a socket; who doesn't is no page of ours. */
  allowsSocket(request: IncomingMessage): boolean {
    return request.headers.origin === this.origin && this.allows(request);
  }

  #isSecret(given: string): boolean {
    const [a, b] = [Buffer.from(given), Buffer.from(this.#secret)];
    return a.length === b.length && timingSafeEqual(a, b);
  }
}

/** The path and query of a request, whatever stands there. */
export function targetOf({ url = '' }: IncomingMessage): URL {
  return new URL(`http://host/${url.replace(/^\/+/, '')}`);
}

function cookieValue(cookies: string, name: string): string {
  const pair = cookies.split('; ').find((cookie) => cookie.startsWith(`${name}=`));
  return pair?.slice(name.length + 1) ?? '';
}
