import { HttpClient, readProxy, type Proxy } from '@base/http';
import type { HttpProxy } from '@bridge/records';

type ProxySource = () => Promise<HttpProxy | null>;

let currentProxy: ProxySource = () => Promise.resolve(null);

/** For every request of the main process that is no engine's: it goes through the user's proxy. */
export const webClient = new HttpClient({ proxy: async () => toProxy(await currentProxy()) });

export function takeProxyFrom(source: ProxySource): void {
  currentProxy = source;
}

export function toProxy(proxy: HttpProxy | null): Proxy | undefined {
  if (proxy?.netType !== 'http') return undefined;
  return readProxy(proxy.proxyUrl, proxy.proxyPort, proxy.proxyUser, proxy.proxyPassword);
}
