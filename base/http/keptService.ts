import type { Socket } from 'node:net';
import { isThisMachine } from '../settings/localAddress';
import { isOthersPlace } from '../socketOwner';

/** Names the user's own service, which the launcher keeps; all that it starts inherits it. */
export const KEPT_SERVICE = 'ZYVO_KEPT_SERVICE';

/**
 * Ends a connection to the user's own service, before anything is said, when another user of this machine
 * has taken its place meanwhile. To be called before the socket is connected.
 */
export function shunReplacedService(socket: Socket, host: string, port: number): void {
  const kept = process.env[KEPT_SERVICE];
  if (!kept) return;
  const { hostname, port: keptPort } = new URL(kept);
  const isSameHost = host === hostname || (isThisMachine(host) && isThisMachine(hostname));
  if (!isSameHost || port !== (Number(keptPort) || 80)) return;
  socket.once('connect', () => {
    if (!isOthersPlace({ host, port })) return;
    socket.destroy(new Error('Another user has the place of the service'));
  });
}
