import { readFileSync } from 'node:fs';

export interface SocketEntry {
  localPort: number;
  remotePort: number;
  isListening: boolean;
  /** The system's number of the user who opened it. */
  owner: number;
}

/** All TCP sockets of this machine. Only Linux tells: elsewhere there are none. */
export function socketTable(): SocketEntry[] {
  return ['tcp', 'tcp6'].flatMap(readLines).map(([, local, remote, state, , , , owner]) => ({
    localPort: portOf(local),
    remotePort: portOf(remote),
    isListening: state === '0A',
    owner: Number(owner),
  }));
}

function readLines(name: string): string[][] {
  try {
    const [, ...lines] = readFileSync(`/proc/net/${name}`, 'latin1').trim().split('\n');
    return lines.map((line) => line.trim().split(/\s+/));
  } catch {
    return [];
  }
}

function portOf(place = ''): number {
  return Number.parseInt(place.slice(place.lastIndexOf(':') + 1), 16);
}
