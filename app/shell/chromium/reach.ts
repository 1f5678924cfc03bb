import { isLocalName } from '@base/settings/localAddress';
import type { BrowserSettings } from './browserProcess';

/**
 * The program's own pages come from the shell alone: what a server sent from their origin would be one of
 * them. And cookies know no ports, so of the hosts of its services, and those below, nothing else is asked.
 */
export type Reach = Pick<BrowserSettings, 'servedOrigin' | 'localServices'>;

export function isInReach({ servedOrigin, localServices }: Reach, address: string): boolean {
  const { host, port } = placeOf(address);
  const served = placeOf(servedOrigin);
  if (host === served.host && port === served.port) return false;
  const near = localServices
    .map(placeOf)
    .filter((service) => host === service.host || host.endsWith(`.${service.host}`));
  return near.length === 0 || near.some((service) => service.port === port);
}

/** The same for what the browser asks without its proxy, as its switch for the names of hosts puts it. */
export function hostRules(settings: BrowserSettings): string {
  const { servedOrigin, localServices, startPage = '', proxyAddress } = settings;
  const served = placeOf(servedOrigin);
  const services = localServices.map(placeOf);
  const doors = [proxyAddress, startPage].filter((address) => address.startsWith('http'));
  const open = ({ host, port }: Place) =>
    `MAP ${host}:${port} ${isLocalName(host) ? '127.0.0.1' : host}:${port}`;
  const below = ({ host, port }: Place) => ({ host: `*.${host}`, port });
  return [
    ...doors.map(placeOf).map(open),
    `MAP ${served.host}:${served.port} ~NOTFOUND`,
    ...services.flatMap((service) => [open(service), open(below(service))]),
    // Without a port, an IPv6 address stands there without its brackets.
    ...services
      .map(({ host }) => host.replace(/^\[|\]$/g, ''))
      .flatMap((host) => [`MAP ${host} ~NOTFOUND`, `MAP *.${host} ~NOTFOUND`]),
  ].join();
}

interface Place {
  host: string;
  port: number;
}

function placeOf(address: string): Place {
  const { hostname: host, port, protocol } = new URL(address);
  return { host, port: Number(port) || (protocol === 'https:' ? 443 : 80) };
}
