/** Only such addresses ever leave the client. */
export function isWebAddress(address: string): boolean {
  return /^https?:\/\//i.test(address) && URL.canParse(address);
}

/**
 * Whether an address lies on one of the hosts. `withLabels`: hosts below them count too. A host is
 * compared with its port, and must be followed by the address's end, a slash or a query.
 */
export function isOnHost(address: string, hosts: string[], withLabels: boolean): boolean {
  const wanted = hosts.filter(Boolean).map((host) => host.replace(/[^\w]/g, '\\$&'));
  if (wanted.length === 0) return false;
  const labels = withLabels ? String.raw`(\w+\.)*` : '';
  const pattern = String.raw`^(https?:\/\/)?${labels}(${wanted.join('|')})($|[/\\?])`;
  return new RegExp(pattern, 'i').test(address);
}

export function withQuery(address: string, query: Record<string, string>): string {
  const pairs = Object.entries(query).map(([name, value]) => `${name}=${value}`);
  return `${address}${address.includes('?') ? '&' : '?'}${pairs.join('&')}`;
}
