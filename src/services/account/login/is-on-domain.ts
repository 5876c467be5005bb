/** Whether an address is a secure one of that domain or of a host below it. */
export function isOnDomain(address: string, domain: string): boolean {
  const url = URL.parse(address);
  return url?.protocol === 'https:' && `.${url.hostname}`.endsWith(`.${domain}`);
}
