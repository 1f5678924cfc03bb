import { readFileSync } from 'node:fs';
import type { Socket } from 'node:net';

/** Whether another user of this machine holds the far end of a loopback connection. Only Linux tells. */
export function isOfAnotherUser({ remotePort = 0, localPort = 0 }: Socket): boolean {
  const [far, near] = [remotePort, localPort].map(
    (port) => `:${port.toString(16).toUpperCase().padStart(4, '0')}`,
  );
  return ['tcp', 'tcp6'].flatMap(socketTable).some(([, from, to, , , , , owner]) => {
    return from?.endsWith(far!) && to?.endsWith(near!) && Number(owner) !== process.getuid?.();
  });
}

function socketTable(name: string): string[][] {
  try {
    const lines = readFileSync(`/proc/net/${name}`, 'latin1').split('\n');
    return lines.map((line) => line.trim().split(/\s+/));
  } catch {
    return [];
  }
}
