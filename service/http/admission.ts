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
  const { origin, host } = headers;
  const isOwnPage = origin === undefined || origin === `${own.protocol}//${host}`;
  if (!isReading && !isOwnPage && !isTrusted(origin, own, core)) {
    throw new HttpError(403, 'Pages of other sites cannot send this');
  }
  return new URL(own.origin + path);
}

/** Numbers and the names of this machine are nobody's to point elsewhere. */
function isOwnHost(host: string | undefined, own: URL): boolean {
  const name = hostnameOf(`http://${host ?? ''}`);
  if (isIP(name.replace(/^\[|\]$/g, ''))) return true;
  return [own.hostname, 'localhost'].some((site) => name === site || name.endsWith(`.${site}`));
}

/** The service's pages, the client's and those of its partners. At another port anybody may listen. */
function isTrusted(origin: string, own: URL, { partnerSites }: ServiceCore): boolean {
  const isBelow = hostnameOf(origin).endsWith(`.${own.hostname}`);
  return (
    origin === own.origin ||
    origin === pagesOriginOf(own.origin) ||
    (isBelow && new URL(origin).port === own.port) ||
    isOnHost(origin, partnerSites, true)
  );
}

function hostnameOf(address: string): string {
  return URL.canParse(address) ? new URL(address).hostname : '';
}
