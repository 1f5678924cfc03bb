import type { Server } from 'node:http';
import type { Socket } from 'node:net';
import { networkOf } from './networkOf';

const HOUR = 60 * 60 * 1000;
/** A few dozen machines may share a network. */
const MOST_OF_NETWORK = 1000;

/**
 * Connections are kept for long, as a client may send on an old one at the very moment at which it
 * would be closed here. Of very many from one network those end that have rested the longest.
 */
export function keepIdleConnections(server: Server, most = MOST_OF_NETWORK): void {
  server.keepAliveTimeout = HOUR;
  const networks = new Map<string, Set<Socket>>();

  const rest = (socket: Socket, network: string) => {
    if (socket.destroyed) return;
    const resting = networks.get(network) ?? new Set();
    networks.set(network, resting.add(socket));
    if (resting.size > most) resting.values().next().value!.destroy();
  };
  const wake = (socket: Socket, network: string) => {
    const resting = networks.get(network);
    resting?.delete(socket);
    if (resting?.size === 0) networks.delete(network);
  };

  server.on('connection', (socket: Socket) => {
    const network = networkOf({ socket });
    rest(socket, network);
    socket.once('close', () => wake(socket, network));
  });
  server.on('request', ({ socket }, response) => {
    const network = networkOf({ socket });
    wake(socket, network);
    response.once('close', () => rest(socket, network));
  });
}
