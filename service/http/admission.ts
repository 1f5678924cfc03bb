import type { IncomingMessage } from 'node:http';
import { isIP } from 'node:net';
import { pagesOriginOf } from '@base/settings';
import { isOnHost } from '@base/webAddresses';
import type { ServiceCore } from '../part';
import { HttpError } from './bodies';

/**
 * The address that a request asks for. Refuses, before any of its body is read, what a foreign web
 * page can make a browser send: requests under a name of its own that leads here, and all but
 * reading ones from its origin.
 */
export function admit(request: IncomingMessage, core: ServiceCore): URL {
  const own = new URL(core.address());
  const { method, url: path = '', headers } = request;
  if (!path.startsWith('/')) throw new HttpError(400, 'The address cannot be read');
  if (!isOwnHost(headers.host, own)) throw new HttpError(421, 'This service has another name');
  const isReading = method === 'GET' || method === 'HEAD';
  const { origin } = headers;
  if (!isReading && origin !== undefined && !isOwnPage(origin, core, headers.host)) {
    throw new HttpError(403, 'Pages of other sites cannot send this');
  }
  return new URL(own.origin + path);
}

/**
 * Whether a page of ours, or its user alone, has led the browser here. Nothing where browsers don't tell:
 * at a plain address of a network.
 */
export function isOwnLead({ headers }: IncomingMessage, core: ServiceCore): boolean | undefined {
  const { 'sec-fetch-site': site, origin, referer, host } = headers;
  if (site === 'none' || site === 'same-origin') return true;
  const from = origin ?? referer;
  if (from === undefined) return site === undefined ? undefined : false;
  return isOwnPage(from, core, host);
}

/** A page of the service, the client or their partners. At another port anybody may listen. */
export function isOwnPage(address: string, core: ServiceCore, host?: string): boolean {
  if (!URL.canParse(address)) return false;
  const { origin, hostname, port } = new URL(address);
  const own = new URL(core.address());
  return (
    [own.origin, pagesOriginOf(own.origin)].includes(origin) ||
    (host !== undefined && origin === `${own.protocol}//${host}`) ||
    (hostname.endsWith(`.${own.hostname}`) && port === own.port) ||
    isOnHost(origin, core.partnerSites, true)
  );
}

/** Numbers and the names of this machine are nobody's to point elsewhere. */
function isOwnHost(host: string | undefined, own: URL): boolean {
  const address = `http://${host ?? ''}`;
  const name = URL.canParse(address) ? new URL(address).hostname : '';
  if (isIP(name.replace(/^\[|\]$/g, ''))) return true;
  return [own.hostname, 'localhost'].some((site) => name === site || name.endsWith(`.${site}`));
}
