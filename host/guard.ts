import { randomBytes, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';

/**
 * Any page of any site can send requests to a loopback port. This host answers only who knows its secret, from
 * its own origin: nobody else reaches the library, the files or the logins.
 */
export class Guard {
  readonly #secret = randomSecret();
  readonly #tickets = new Set<string>();
  readonly #host: string;
  /** Browsers give a cookie to every port of a host, so its name holds the port. */
  readonly #cookie: string;

  constructor(port: number) {
    this.#host = `127.0.0.1:${port}`;
    this.#cookie = `qor-${port}`;
  }

  /** The address that opens QOR in any browser of the person who started it. */
  get entrance(): string {
    return this.#entranceFor(this.#secret);
  }

  /** An entrance for one use, because everybody on this machine can read how a program was started. */
  issueTicket(): string {
    const ticket = randomSecret();
    this.#tickets.add(ticket);
    return this.#entranceFor(ticket);
  }

  get origin(): string {
    return `http://${this.#host}`;
  }

  /** The cookie for who came through the entrance, or null. */
  admit(request: IncomingMessage): string | null {
    const { pathname, searchParams } = targetOf(request);
    if (pathname !== '/enter' || request.headers.host !== this.#host) return null;
    const secret = searchParams.get('secret') ?? '';
    if (!this.#tickets.delete(secret) && !this.#isSecret(secret)) return null;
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

  #entranceFor(secret: string): string {
    return `${this.origin}/enter?secret=${secret}`;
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

function randomSecret(): string {
  return randomBytes(32).toString('base64url');
}

function cookieValue(cookies: string, name: string): string {
  const pair = cookies.split('; ').find((cookie) => cookie.startsWith(`${name}=`));
  return pair?.slice(name.length + 1) ?? '';
}
