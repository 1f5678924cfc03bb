import type { Socket } from 'node:net';
import { socketTable } from '@base/socketTable';

/** Whether another user of this machine holds the far end of a loopback connection. Only Linux tells. */
export function isOfAnotherUser({ remotePort, localPort }: Socket): boolean {
  return socketTable().some(
    (entry) =>
      entry.localPort === remotePort &&
      entry.remotePort === localPort &&
      entry.owner !== process.getuid?.(),
  );
}
