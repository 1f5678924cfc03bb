import { readFileSync } from 'node:fs';
import { endianness } from 'node:os';

export interface SocketEntry {
  /** As Node.js writes it; an IPv4 one never as an IPv6 one. */
  localAddress: string;
  localPort: number;
  remoteAddress: string;
  remotePort: number;
  isListening: boolean;
  /** The system's number of the user who opened it, or `NOBODY`. */
  owner: number;
}

/** Holds a socket that its process has closed. */
export const NOBODY = -1;

const MAPPED = Buffer.from('00000000000000000000ffff', 'hex');

/** All TCP sockets of this machine. Only Linux tells: elsewhere there are none. */
export function socketTable(): SocketEntry[] {
  return ['tcp', 'tcp6'].flatMap(readLines).map((fields) => {
    const [, local, remote, state, , , , owner, , inode] = fields as [string, ...string[]];
    const [localAddress, localPort] = placeOf(local!);
    const [remoteAddress, remotePort] = placeOf(remote!);
    const isListening = state === '0A';
    const holder = inode === '0' ? NOBODY : Number(owner);
    return { localAddress, localPort, remoteAddress, remotePort, isListening, owner: holder };
  });
}

function readLines(name: string): string[][] {
  try {
    const [, ...lines] = readFileSync(`/proc/net/${name}`, 'latin1').trim().split('\n');
    return lines.map((line) => line.trim().split(/\s+/));
  } catch {
    return [];
  }
}

function placeOf(place: string): [address: string, port: number] {
  const [address, port] = place.split(':');
  return [addressOf(Buffer.from(address!, 'hex')), Number.parseInt(port!, 16)];
}

/** The system writes each four bytes as one number. */
function addressOf(bytes: Buffer): string {
  if (endianness() === 'LE') bytes.swap32();
  if (bytes.length === 4) return bytes.join('.');
  if (bytes.subarray(0, MAPPED.length).equals(MAPPED))
    return bytes.subarray(MAPPED.length).join('.');
  const groups = bytes.toString('hex').match(/.{4}/g)!.join(':');
  return new URL(`http://[${groups}]`).hostname.slice(1, -1);
}
