import { readProxy, type Proxy } from '@base/http';
import type { NetProxyData } from './records';

export function toProxy(data: NetProxyData | undefined): Proxy | undefined {
  if (data?.proxy_type !== 'http') return undefined;
  return readProxy(data.url, data.net_port, data.user, data.password);
}
