import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { socketTable, type SocketEntry } from '@base/socketTable';

/** Whether only another user of this machine has a service there. */
export function isOthersPort(
  port: number,
  sockets: SocketEntry[] = socketTable(),
  user = process.getuid?.(),
): boolean {
  const held = sockets.filter((entry) => entry.isListening && entry.localPort === port);
  // The same port of another address may be somebody else's.
  return held.length > 0 && !held.some(({ owner }) => owner === user);
}

/**
 * The service of another user keeps that user's accounts and ends with that user's client. Where it
 * has the port, the next free one is written to the file, and stays this user's own.
 */
export function leaveOthersPort(
  port: number,
  file: string,
  sockets: SocketEntry[] = socketTable(),
  user = process.getuid?.(),
): void {
  let own = port;
  while (isOthersPort(own, sockets, user)) own += 1;
  if (own === port) return;
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  writeFileSync(file, String(own));
}
