import type { HttpClient } from '../../core/http/http-client';
import { findLink } from './find-link';

export interface ShortLinkHosts {
  readonly shortLinkHosts: readonly string[];
  /** Of the service's own site. */
  readonly siteHosts: readonly string[];
}

const MAXIMUM_HOPS = 5;

/**
 * Where a short link leads on the service's site; a link to the site itself stays as it is. Null when it leaves the
 * known hosts, of which no other is asked.
 */
export async function followShortLink(
  client: HttpClient,
  link: string,
  { shortLinkHosts, siteHosts }: ShortLinkHosts,
): Promise<string | null> {
  let target = findLink(link);
  for (let hop = 0; target && hop < MAXIMUM_HOPS; hop += 1) {
    if (siteHosts.includes(target.hostname)) return target.href;
    if (!shortLinkHosts.includes(target.hostname)) return null;
    const { headers } = await client.get(target.href, { maximumRedirects: 0 });
    target = headers.location ? URL.parse(headers.location, target) : null;
  }
  return null;
}
