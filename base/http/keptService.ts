import type { Socket } from 'node:net';
import { isThisMachine } from '../settings/localAddress';
import { isOwnPlace } from '../socketOwner';

/** Names the user's own service, which the launcher keeps; all that it starts inherits it. */
export const KEPT_SERVICE = 'ZYVO_KEPT_SERVICE';

/** Milliseconds: a page asks for many things at once. */
const KNOWN_FOR = 50;

let lastLook = { isLost: false, at: -KNOWN_FOR };

/**
 * Ends a connection to the user's own service, before anything is said, when another user of this machine
 * has taken its place meanwhile. To be called before the socket is connected.
 */
export function shunReplacedService(socket: Socket, host: string, port: number): void {
  if (!isKept(host, port)) return;
  socket.once('connect', () => {
    if (isOwnPlace({ host, port })) return;
    socket.destroy(new Error('Another user has the place of the service'));
  });
}

/** Whether the address is of the user's own service while that is gone, so that anybody may take its place. */
export function isOfLostService(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { hostname: host, port: ownPort } = new URL(address);
  const port = Number(ownPort) || 80;
  if (!isKept(host, port)) return false;
  const now = performance.now();
  if (now - lastLook.at >= KNOWN_FOR) lastLook = { isLost: !isOwnPlace({ host, port }), at: now };
  return lastLook.isLost;
}

function isKept(host: string, port: number): boolean {
  const kept = process.env[KEPT_SERVICE];
  if (!kept) return false;
  const { hostname, port: keptPort } = new URL(kept);
  const isSameHost = host === hostname || (isThisMachine(host) && isThisMachine(hostname));
  return isSameHost && port === (Number(keptPort) || 80);
}
