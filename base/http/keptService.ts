import type { Socket } from 'node:net';
import { isThisMachine } from '../settings/localAddress';
import { isOthersPort } from '../socketOwner';

/** Names the port at which the launcher keeps the user's own service; all that it starts inherits it. */
export const KEPT_PORT = 'ZYVO_KEPT_PORT';

/**
 * Ends a connection to the user's own service, before anything is said, when another user of this machine
 * has taken its port meanwhile. To be called before the socket is connected.
 */
export function shunReplacedService(socket: Socket, host: string, port: number): void {
  if (port !== Number(process.env[KEPT_PORT]) || !isThisMachine(host)) return;
  socket.once('connect', () => {
    if (isOthersPort(port)) socket.destroy(new Error('Another user has the port of the service'));
  });
}
