import { constants } from './constants';
import { pageSetting } from './pageSetting';
import { serviceAddress } from './serviceAddress';

/** Addresses of the service as the window loads them. */

/**
 * A note's picture from elsewhere comes through the image gateway, so that it loads over https. Some
 * clients send the service's own that way too, which the gateway can't reach.
 */
export function translateNotepicUrl(address?: string | null): string {
  if (!address) return '';
  const [ownPicture] = OWN_PICTURE.exec(address) ?? [];
  if (ownPicture) return serviceAddress(ownPicture);
  const [, behindGateway] = address.split(`/${GATEWAY_MARK}=`);
  if (behindGateway && isOwnAddress(`//${behindGateway}`)) {
    return `${constants.PROTOCOL}//${behindGateway}`;
  }
  if (address.includes(GATEWAY_MARK)) return address;
  const bare = address.replace(/^https?:\/\//, '');
  if (address.includes('base64,')) return bare;
  if (isOwnAddress(address)) return address;
  const gateway = pageSetting('imageGateway');
  const origin = gateway.includes('://') ? gateway : `https://${gateway}`;
  return gateway ? `${origin}/${GATEWAY_MARK}=${bare}` : address;
}

/** A request to one of the service's older hosts goes to its place on the present one. */
export function translateCgi(address: string): string {
  if (constants.IS_DEBUG) return address;
  const [, host, rest = ''] = /^https?:\/\/([\w.-]+)(?:\/(.*))?$/s.exec(address) ?? [];
  const domain = constants.DOMAIN;
  if (!host || !domain || !host.endsWith(`.${domain}`)) return address;
  const place = placesByHost[host.slice(0, -domain.length - 1)];
  if (place === undefined) return address;
  return `${constants.PROTOCOL}//${place.host ?? 'user'}.${domain}/${place.path ?? ''}${rest}`;
}

const GATEWAY_MARK = 'mv_tls_gate';
/** The service keeps it, whatever address the service had when the note was written. */
const OWN_PICTURE = /(?<=^https?:\/\/([^/]+\/mv_tls_gate=)?[^/]+)\/notepic\/[\da-f]{32}$/;

/** First label of an older host → first label of the present one ("user" unless named) and path. */
const placesByHost: Record<string, { host?: string; path?: string }> = {
  disk: { path: 'disk/' },
  pre: { path: 'pre/' },
  stat: { path: 'stat/' },
  web2: { path: 'newcgi/' },
  download: { path: 'download/' },
  stat2: { path: 'tj/' },
  web: { path: 'oldcgi/' },
  diffsync: { path: 'diffsync/' },
  docview: { path: 'docview/' },
  user: {},
  speed: { path: 'speed/' },
  picture: {},
  notepic: { path: 'notepic/' },
  tolli: { path: 'tl/' },
  www: { host: 'www' },
  share: { host: 'share' },
  mobile: { host: 'mobile' },
  article: { host: 'article' },
};

/** By its host, whatever stands elsewhere in the address. */
function isOwnAddress(address: string): boolean {
  const domain = constants.DOMAIN;
  const base = `${constants.PROTOCOL}//${constants.HOSTNAME}`;
  const host = URL.canParse(address, base) ? new URL(address, base).hostname : '';
  return Boolean(domain) && (host === domain || host.endsWith(`.${domain}`));
}
