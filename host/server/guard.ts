import { randomBytes, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { SECRET } from '../../src/platform/window-seat';
import type { WindowEntry } from '../window/window';

const ENTRANCE = '/enter';
const WAITING_ROOM = '/wait';

/**
 * Any page of any site can send requests to a loopback port, and browsers give a cookie to every port of a host.
 * So who enters gets two things: a pass in a cookie, which is good for the page's files and no more, and the secret
 * that opens the bridge, in the storage of QOR's own origin.
 */
export class Guard {
  readonly #secret = randomBytes(32).toString('base64url');
  readonly #pass = randomBytes(32).toString('base64url');
  readonly #host: string;
  readonly #passCookie: string;
  /** Brings the secret to the entrance for QOR's own window, and is deleted there. */
  readonly #secretCookie: string;
  #windowHasCookie: Promise<void> = Promise.resolve();

  constructor(port: number) {
    this.#host = `127.0.0.1:${port}`;
    this.#passCookie = `qor-${port}`;
    this.#secretCookie = `qor-${port}-secret`;
  }

  get origin(): string {
    return `http://${this.#host}`;
  }

  /** The address that opens QOR in any browser of the person who started it. */
  get entrance(): string {
    return `${this.origin}${ENTRANCE}?${SECRET}=${this.#secret}`;
  }

  /**
   * For the browser that this program starts. Everybody on this machine can read how a program was started, so the
   * address holds no secret, and the cookie comes another way. The browser waits at the address until it has it.
   */
  get windowEntry(): WindowEntry {
    return { address: this.origin + WAITING_ROOM, cookie: { name: this.#secretCookie, value: this.#secret } };
  }

  /** Has the window that this program opens wait for its cookie. */
  expectWindow(hasCookie: Promise<void>): void {
    this.#windowHasCookie = hasCookie;
  }

  /** Answers who is on the way in. False for anybody else. */
  async admit(request: IncomingMessage, response: ServerResponse): Promise<boolean> {
    if (request.headers.host !== this.#host) return false;
    const { pathname, searchParams } = targetOf(request);
    if (pathname === WAITING_ROOM) {
      await this.#windowHasCookie;
      response.writeHead(303, { location: ENTRANCE }).end();
    } else if (pathname === ENTRANCE) {
      const given = searchParams.get(SECRET) ?? cookieOf(request, this.#secretCookie);
      if (isSame(given, this.#secret)) this.#handOver(response);
      else refuse(response);
    } else {
      return false;
    }
    return true;
  }

  /** False for what a browser asks on behalf of another page, also of one on another port. */
  isOwn({ headers }: IncomingMessage): boolean {
    const { host, origin = this.origin, 'sec-fetch-site': site = 'none' } = headers;
    return host === this.#host && origin === this.origin && (site === 'same-origin' || site === 'none');
  }

  hasPass(request: IncomingMessage): boolean {
    return isSame(cookieOf(request, this.#passCookie), this.#pass);
  }

  allowsSocket(request: IncomingMessage): boolean {
    // Browsers always name the origin of a socket; who doesn't is no page of ours.
    const isOwnPage = request.headers.origin === this.origin && this.isOwn(request);
    return isOwnPage && isSame(targetOf(request).searchParams.get(SECRET) ?? '', this.#secret);
  }

  #handOver(response: ServerResponse): void {
    const nonce = randomBytes(16).toString('base64');
    response.writeHead(200, {
      'content-type': 'text/html; charset=utf-8',
      'cache-control': 'no-store',
      'content-security-policy': `default-src 'none'; script-src 'nonce-${nonce}'; frame-ancestors 'none'`,
      'set-cookie': [
        `${this.#passCookie}=${this.#pass}; Path=/; HttpOnly; SameSite=Strict`,
        `${this.#secretCookie}=; Path=/; Max-Age=0`,
      ],
    });
    response.end(`<!doctype html><meta name="color-scheme" content="light dark"><title>QOR</title>
      <script nonce="${nonce}">localStorage.setItem('${SECRET}', '${this.#secret}'); location.replace('/');</script>`);
  }
}

export function refuse(response: ServerResponse): void {
  response.writeHead(403, { 'content-type': 'text/plain' }).end('Start QOR to open its window.');
}

/** The path and query of a request, whatever stands there. */
export function targetOf({ url = '' }: IncomingMessage): URL {
  return new URL(`http://host/${url.replace(/^\/+/, '')}`);
}

function cookieOf({ headers }: IncomingMessage, name: string): string {
  const pair = headers.cookie?.split('; ').find((cookie) => cookie.startsWith(`${name}=`));
  return pair?.slice(name.length + 1) ?? '';
}

function isSame(given: string, expected: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(expected)];
  return a.length === b.length && timingSafeEqual(a, b);
}
