import { closeSync, existsSync, openSync, readFileSync, readSync } from 'node:fs';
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

const TABLE = '/proc/net/tcp';
const TABLE_OF_IPV6 = '/proc/net/tcp6';
const LINE = Buffer.alloc(150);

/** All TCP sockets of this machine. Only Linux tells: elsewhere there are none. */
export function socketTable(): SocketEntry[] {
  return entriesIn(socketLines());
}

/** The same, not read yet: with thousands of sockets, reading all takes longer than looking for one. */
export function socketLines(): string[] {
  return [TABLE, TABLE_OF_IPV6].flatMap((table) => {
    try {
      // Without the head and the end: some sandboxes show an empty table, which tells nothing.
      return readFileSync(table, 'latin1').split('\n').slice(1, -1);
    } catch {
      return [];
    }
  });
}

export function entriesOfPort(port: number, lines: string[]): SocketEntry[] {
  const text = `:${port.toString(16).toUpperCase().padStart(4, '0')} `;
  return entriesIn(lines.filter((line) => line.includes(text)));
}

/**
 * Those that wait for connections. The system names them first, and looks for the others, which takes it a
 * hundred times as long, only when more is read. Throws where it doesn't tell.
 */
export function* listeningSockets(): Generator<SocketEntry> {
  for (const table of [TABLE, ...[TABLE_OF_IPV6].filter(existsSync)]) {
    const file = openSync(table, 'r');
    try {
      let isListening = true;
      for (let text = '', length = -1; isListening && length !== 0;) {
        length = readSync(file, LINE);
        const lines = (text + LINE.toString('latin1', 0, length)).split('\n');
        text = lines.pop()!;
        for (const entry of entriesIn(lines)) {
          isListening &&= entry.isListening;
          if (isListening) yield entry;
        }
      }
    } finally {
      closeSync(file);
    }
  }
}

function entriesIn(lines: string[]): SocketEntry[] {
  const entries = lines.filter((line) => /^ *\d+:/.test(line));
  return entries.map((line) => {
    const [, local, remote, state, , , , owner, , inode] = line.trim().split(/\s+/);
    const [localAddress, localPort] = placeOf(local!);
    const [remoteAddress, remotePort] = placeOf(remote!);
    const isListening = state === '0A';
    const holder = inode === '0' ? NOBODY : Number(owner);
    return { localAddress, localPort, remoteAddress, remotePort, isListening, owner: holder };
  });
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
