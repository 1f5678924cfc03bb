import type { Socket } from 'node:net';
import { isLoopback, isThisMachine } from './settings/localAddress';
import {
  entriesOfPort,
  listeningSockets,
  NOBODY,
  socketLines,
  socketTable,
  type SocketEntry,
} from './socketTable';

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

const accepted = new WeakMap<Ends, number>();
let latest = { readAt: 0, lines: [] as string[] };

/** For a server with many connections: one reading of the table serves all that came before it. */
export function noteAccepted(socket: Ends): void {
  accepted.set(socket, performance.now());
}

/** Those of the port; nothing where the system doesn't tell. */
function socketsSince(time: number, port: number): SocketEntry[] | undefined {
  if (latest.readAt <= time) latest = { readAt: performance.now(), lines: socketLines() };
  return latest.lines.length > 0 ? entriesOfPort(port, latest.lines) : undefined;
}

/**
 * The system's number of the user who holds the far end of a connection. Nothing where that is another
 * machine, or the system doesn't tell.
 */
export function ownerOfFarEnd(socket: Ends, readTable = socketsSince): number | undefined {
  const known = owners.get(socket);
  if (known !== undefined) return known;
  const [near, far] = [addressOf(socket.localAddress), addressOf(socket.remoteAddress)];
  if (near !== far && !isLoopback(near) && !isLoopback(far)) return undefined;
  const find = (since: number) => {
    const isFarEnd = (entry: SocketEntry) =>
      entry.localPort === socket.remotePort &&
      entry.remotePort === socket.localPort &&
      entry.localAddress === far &&
      entry.remoteAddress === near;
    const sockets = readTable(since, socket.remotePort!);
    return sockets && (sockets.find(isFarEnd)?.owner ?? NOBODY);
  };
  const first = find(accepted.get(socket) ?? Infinity);
  // The table changes while it is read, and a line may slip by.
  const owner = first === NOBODY ? find(Infinity) : first;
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
  return sockets.some((socket) => isListeningAt(place, socket) && socket.owner !== user);
}

/**
 * Whether this user's program answers there. Another one may have taken a connection and be gone from the
 * place by now. Where the system doesn't tell, it is taken for granted.
 */
export function isOwnPlace(place: Place): boolean {
  try {
    for (const socket of listeningSockets()) {
      if (isListeningAt(place, socket) && socket.owner === process.getuid!()) return true;
    }
    return false;
  } catch {
    return true;
  }
}

function isListeningAt({ host, port }: Place, socket: SocketEntry): boolean {
  const addresses = [...(isThisMachine(host) ? loopback : [host]), ...allAddresses];
  return socket.isListening && socket.localPort === port && addresses.includes(socket.localAddress);
}

function addressOf(address = ''): string {
  return address.replace(/^::ffff:(?=.*\.)/i, '');
}
