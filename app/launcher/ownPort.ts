import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { socketTable, type SocketEntry } from '@base/socketTable';

const SYSTEM = 0;

/**
 * The service of another user keeps that user's accounts and ends with that user's client. Where it
 * has the port, the next free one is written to the file, and stays this user's own. One that the
 * system itself runs is for everybody.
 */
export function leaveOthersPort(
  port: number,
  file: string,
  sockets: SocketEntry[] = socketTable(),
  user = process.getuid?.(),
): void {
  const ownerOf = (place: number) =>
    sockets.find(({ isListening, localPort }) => isListening && localPort === place)?.owner;
  if ([undefined, user, SYSTEM].includes(ownerOf(port))) return;
  let own = port + 1;
  while (![undefined, user].includes(ownerOf(own))) own += 1;
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, String(own));
}
