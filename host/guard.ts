import { randomBytes, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';

/**
 * Any page of any site can send requests to a loopback port. This host answers only who knows its secret, from
 * its own origin: nobody else reaches the library, the files or the logins.
 */
export class Guard {
  readonly #secret = randomBytes(32).toString('base64url');
  readonly #host: string;
  /** Browsers give a cookie to every port of a host, so its name holds the port. */
  readonly #cookie: string;

  constructor(port: number) {
    this.#host = `127.0.0.1:${port}`;
    this.#cookie = `qor-${port}`;
  }

  /** The address that opens QOR, for the window of the person who started it. */
  get entrance(): string {
    return `http://${this.#host}/enter?secret=${this.#secret}`;
  }

  get origin(): string {
    return `http://${this.#host}`;
  }

  /** The cookie for who came through the entrance, or null. */
  admit(request: IncomingMessage): string | null {
    const url = new URL(request.url ?? '/', this.origin);
    const isKnown = url.pathname === '/enter' && this.#isSecret(url.searchParams.get('secret') ?? '');
    if (!isKnown || request.headers.host !== this.#host) return null;
    return `${this.#cookie}=${this.#secret}; Path=/; HttpOnly; SameSite=Strict`;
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

function cookieValue(cookies: string, name: string): string {
  const pair = cookies.split('; ').find((cookie) => cookie.startsWith(`${name}=`));
  return pair?.slice(name.length + 1) ?? '';
}
