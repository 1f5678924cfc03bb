import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { isOthersPlace, type Place } from '@base/socketOwner';
import { socketTable } from '@base/socketTable';

/**
 * The service of another user keeps that user's accounts and ends with that user's client. Where it
 * has the port, the next free one is written to the file, and stays this user's own.
 */
export function leaveOthersPort(
  { host, port }: Place,
  file: string,
  sockets = socketTable(),
  user = process.getuid?.(),
): void {
  let own = port;
  while (isOthersPlace({ host, port: own }, sockets, user)) own += 1;
  if (own === port) return;
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  writeFileSync(file, String(own));
}
