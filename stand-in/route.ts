import type { Readable } from 'node:stream';
import type { StandInControl } from './control';

export interface StandInRequest {
  readonly method: string;
  /** The service's host that the request was meant for, such as "api.bilibili.com". */
  readonly host: string;
  readonly path: string;
  readonly query: URLSearchParams;
  /** Names in lower case. */
  readonly headers: Readonly<Record<string, string | undefined>>;
  readonly body: string;
  /** What the test or the developer has set for the running stand-in. */
  readonly control: StandInControl;
}

export interface StandInResponse {
  readonly status?: number;
  readonly headers?: Readonly<Record<string, string | readonly string[]>>;
  /** An object is sent as JSON. */
  readonly body?: string | Buffer | Readable | object;
}

export interface Route {
  /** GET answers HEAD too, without the body, unless a HEAD route comes before it. */
  readonly method: 'GET' | 'POST' | 'HEAD';
  /** One host, or "*.example.com" for those below it. */
  readonly host: string;
  /** The whole path, or a beginning that ends in "/*". */
  readonly path: string;
  answer(request: StandInRequest): StandInResponse | Promise<StandInResponse>;
}

export function isForHost(request: StandInRequest, host: Route['host']): boolean {
  return host.startsWith('*.') ? request.host.endsWith(host.slice(1)) : host === request.host;
}

export function isForPath(request: StandInRequest, path: Route['path']): boolean {
  return path.endsWith('/*') ? request.path.startsWith(path.slice(0, -1)) : path === request.path;
}
