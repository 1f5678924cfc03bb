import type { Socket } from 'node:net';
import { isLoopback, isThisMachine } from './settings/localAddress';
import { NOBODY, socketTable, type SocketEntry } from './socketTable';

/** Where programs look for a name of this machine. */
const loopback = ['127.0.0.1', '::1'];
const allAddresses = ['0.0.0.0', '::'];

export type Ends = Pick<Socket, 'localAddress' | 'localPort' | 'remoteAddress' | 'remotePort'>;

/** Whether another user of this machine holds the far end of a connection. Only Linux tells. */
export function isOfAnotherUser(socket: Ends): boolean {
  const owner = ownerOfFarEnd(socket);
  return owner !== undefined && owner !== process.getuid?.();
}

/** By connection: the table is long, and a page asks for many things. */
const owners = new WeakMap<Ends, number>();

/**
 * The system's number of the user who holds the far end of a connection. Nothing where that is another
 * machine, or the system doesn't tell.
 */
export function ownerOfFarEnd(socket: Ends, readTable = socketTable): number | undefined {
  const known = owners.get(socket);
  if (known !== undefined) return known;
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
  const first = find();
  // The table changes while it is read, and a line may slip by.
  const owner = first === NOBODY ? find() : first;
  if (owner !== undefined && owner !== NOBODY) owners.set(socket, owner);
  return owner;
}

export interface Place {
  host: string;
  port: number;
}

/** Whether another user of this machine answers at its place, for a program of this machine. Only Linux tells. */
export function isOthersPlace(
  place: Place,
  sockets = socketTable(),
  user = process.getuid?.(),
): boolean {
  return listenersAt(place, sockets).some(({ owner }) => owner !== user);
}

/**
 * Whether this user's program answers there. Another one may have taken a connection and be gone from the
 * place by now. Where the system doesn't tell, it is taken for granted.
 */
export function isOwnPlace(
  place: Place,
  sockets = socketTable(),
  user = process.getuid?.(),
): boolean {
  return sockets.length === 0 || listenersAt(place, sockets).some(({ owner }) => owner === user);
}

function listenersAt({ host, port }: Place, sockets: SocketEntry[]): SocketEntry[] {
  const addresses = [...(isThisMachine(host) ? loopback : [host]), ...allAddresses];
  return sockets.filter(
    ({ isListening, localPort, localAddress }) =>
      isListening && localPort === port && addresses.includes(localAddress),
  );
}

function addressOf(address = ''): string {
  return address.replace(/^::ffff:(?=.*\.)/i, '');
}
