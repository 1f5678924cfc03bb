import type { Socket } from 'node:net';
import { isLoopback, isThisMachine } from './settings/localAddress';
import { NOBODY, socketTable } from './socketTable';

/** Where programs look for a name of this machine. */
const loopback = ['127.0.0.1', '::1'];
const allAddresses = ['0.0.0.0', '::'];

export type Ends = Pick<Socket, 'localAddress' | 'localPort' | 'remoteAddress' | 'remotePort'>;

/** Whether another user of this machine holds the far end of a connection. Only Linux tells. */
export function isOfAnotherUser(socket: Ends): boolean {
  const owner = ownerOfFarEnd(socket);
  return owner !== undefined && owner !== process.getuid?.();
}

/**
 * The system's number of the user who holds the far end of a connection. Nothing where that is another
 * machine, or the system doesn't tell.
 */
export function ownerOfFarEnd(socket: Ends, readTable = socketTable): number | undefined {
  const [near, far] = [addressOf(socket.localAddress), addressOf(socket.remoteAddress)];
  if (near !== far && !isLoopback(near) && !isLoopback(far)) return undefined;
  const find = () => {
    const sockets = readTable();
    const isFarEnd = (entry: (typeof sockets)[0]) =>
      entry.localPort === socket.remotePort &&
      entry.remotePort === socket.localPort &&
      entry.localAddress === far &&
      entry.remoteAddress === near;
    return sockets.length > 0 ? (sockets.find(isFarEnd)?.owner ?? NOBODY) : undefined;
  };
  const owner = find();
  // The table changes while it is read, and a line may slip by.
  return owner === NOBODY ? find() : owner;
}

export interface Place {
  host: string;
  port: number;
}

/** Whether another user of this machine answers at its place, for a program of this machine. Only Linux tells. */
export function isOthersPlace(
  { host, port }: Place,
  sockets = socketTable(),
  user = process.getuid?.(),
): boolean {
  const addresses = [...(isThisMachine(host) ? loopback : [host]), ...allAddresses];
  return sockets.some(
    ({ isListening, localPort, localAddress, owner }) =>
      isListening && localPort === port && addresses.includes(localAddress) && owner !== user,
  );
}

function addressOf(address = ''): string {
  return address.replace(/^::ffff:(?=.*\.)/i, '');
}
