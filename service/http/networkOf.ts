import type { IncomingMessage } from 'node:http';

const GROUPS = 8;
/** Below these groups of an IPv6 address, a site has any number of networks. */
const GROUPS_OF_SITE = 3;

/** From where a request comes, as far as its sender can't choose it. */
export function networkOf({ socket }: Pick<IncomingMessage, 'socket'>): string {
  const address = (socket.remoteAddress ?? '').replace(/^::ffff:(?=.*\.)/i, '');
  if (!address.includes(':')) return address;
  const [head, tail] = address.split('::').map((part) => part.split(':').filter(Boolean));
  const zeros = Array<string>(GROUPS - head.length - (tail?.length ?? 0)).fill('0');
  return [...head, ...zeros].slice(0, GROUPS_OF_SITE).join(':');
}
