/** Sends what was meant for one address to another: the stand-in for the online services. */
export interface RewriteUrl {
  (url: string): string;
  /** What `divertTo` was given. A function doesn't reach a worker thread, which makes its own of this. */
  readonly servers?: readonly string[];
}

/**
 * Addresses of the internet become paths on the servers. While there are enough, each host has one to itself, and so
 * connections of its own. Addresses of this machine stay as they are.
 */
export function divertTo(servers: readonly string[]): RewriteUrl {
  const hosts: string[] = [];
  const serverOf = (host: string) => {
    if (!hosts.includes(host)) hosts.push(host);
    return servers[hosts.indexOf(host) % servers.length];
  };
  const rewrite = (url: string) => {
    const { protocol, hostname, host, pathname, search } = new URL(url);
    const isOfInternet = /^https?:$/.test(protocol) && !/^(localhost|127\.[\d.]+|\[::1\])$/.test(hostname);
    return isOfInternet ? `${serverOf(host)}/${host}${pathname}${search}` : url;
  };
  return Object.assign(rewrite, { servers });
}
