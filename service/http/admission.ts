import type { IncomingMessage } from 'node:http';
import { isIP } from 'node:net';
import type { ServiceCore } from '../part';
import { HttpError } from './bodies';

/** The address that a request asks for. Refuses those under a name of a foreign site that leads here. */
export function admit({ headers, url: path = '' }: IncomingMessage, core: ServiceCore): URL {
  const own = new URL(core.address());
  if (!path.startsWith('/')) throw new HttpError(400, 'The address cannot be read');
  if (!isOwnHost(headers.host, own)) throw new HttpError(421, 'This service has another name');
  return new URL(own.origin + path);
}

/**
 * Whether a page that isn't the service's own has a browser send this. Browsers send their cookies along, also
 * for pages at another port of the host, where anybody may listen. Programs name no origin.
 */
export function isSentFromElsewhere(
  { method, headers }: IncomingMessage,
  core: ServiceCore,
): boolean {
  const isReading = method === 'GET' || method === 'HEAD';
  if (isReading || headers.origin === undefined) return false;
  return !ownOrigins(headers.host, core).includes(headers.origin);
}

/** Its own, and that by which a visitor has come. */
export function ownOrigins(host: string | undefined, core: ServiceCore): string[] {
  const { origin, protocol } = new URL(core.address());
  return [origin, `${protocol}//${host}`];
}

/** Numbers and the names of this machine are nobody's to point elsewhere. */
function isOwnHost(host: string | undefined, own: URL): boolean {
  const address = `http://${host ?? ''}`;
  const name = URL.canParse(address) ? new URL(address).hostname : '';
  if (isIP(name.replace(/^\[|\]$/g, ''))) return true;
  return [own.hostname, 'localhost'].some((site) => name === site || name.endsWith(`.${site}`));
}
