import type { HttpClient } from '../../core/http/http-client';
import { findLink } from './find-link';

export interface ShortLinkHosts {
  readonly shortLinkHosts: readonly string[];
  /** Of the service's own site. */
  readonly siteHosts: readonly string[];
  /** How the paths of those short links begin that are on the site itself. */
  readonly shortLinkPath?: string;
}

const MAXIMUM_HOPS = 5;

export function isShortLink(link: URL, { shortLinkHosts, siteHosts, shortLinkPath }: ShortLinkHosts): boolean {
  if (shortLinkHosts.includes(link.hostname)) return true;
  return shortLinkPath !== undefined && siteHosts.includes(link.hostname) && link.pathname.startsWith(shortLinkPath);
}

/**
 * Where a short link leads on the service's site; a link to the site itself stays as it is. Null when it leaves the
 * known hosts, of which no other is asked. `findTarget` looks for the next address in a page that comes in place of a
 * redirect.
 */
export async function followShortLink(
  client: HttpClient,
  link: string,
  hosts: ShortLinkHosts,
  findTarget: (page: string) => string | null = () => null,
): Promise<string | null> {
  let target = findLink(link);
  for (let hop = 0; target && hop < MAXIMUM_HOPS; hop += 1) {
    if (!isShortLink(target, hosts)) return hosts.siteHosts.includes(target.hostname) ? target.href : null;
    const { headers, body } = await client.get(target.href, { maximumRedirects: 0 });
    const next = headers.location ?? findTarget(body);
    target = next ? URL.parse(next, target) : null;
  }
  return null;
}
