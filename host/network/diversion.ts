/** Sends what was meant for one address to another: the stand-in for the online services. */
export interface RewriteUrl {
  (url: string): string;
  /** What `divertTo` was given. A function doesn't reach a worker thread, which makes its own of this. */
  readonly server?: string;
}

/** Addresses of the internet become paths on the server. Those of this machine stay as they are. */
export function divertTo(server: string): RewriteUrl {
  const rewrite = (url: string) => {
    const { protocol, hostname, host, pathname, search } = new URL(url);
    const isOfInternet = /^https?:$/.test(protocol) && !/^(localhost|127\.[\d.]+|\[::1\])$/.test(hostname);
    return isOfInternet ? `${server}/${host}${pathname}${search}` : url;
  };
  return Object.assign(rewrite, { server });
}
