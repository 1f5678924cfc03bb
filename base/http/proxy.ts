import { isThisMachine } from '../settings/localAddress';

/** An HTTP proxy on the way to the service. */
export interface Proxy {
  address: string;
  port: number;
  user: string;
  password: string;
}

/** Nothing for an empty address. The address may be written with its scheme and a port. */
export function readProxy(
  address: string | null,
  port: number | string | null,
  user: string | null,
  password: string | null,
): Proxy | undefined {
  const text = (address ?? '').trim();
  if (!text) return undefined;
  const url = text.includes('://') ? text : `http://${text}`;
  // A text that is no address names a proxy that nobody can reach: nothing may pass it by.
  const host = URL.canParse(url) ? new URL(url) : { hostname: text, port: '' };
  return {
    address: host.hostname,
    port: Number(port) || Number(host.port) || 80,
    user: user ?? '',
    password: password ?? '',
  };
}

/** The proxy on the way to the host: none leads back to this machine. */
export function proxyFor<Setting>(host: string, proxy: Setting): Setting | undefined {
  return isThisMachine(host) ? undefined : proxy;
}

export function proxyHeaders(proxy: Proxy): Record<string, string> {
  if (!proxy.user && !proxy.password) return {};
  const credentials = Buffer.from(`${proxy.user}:${proxy.password}`).toString('base64');
  return { 'Proxy-Authorization': `Basic ${credentials}` };
}
