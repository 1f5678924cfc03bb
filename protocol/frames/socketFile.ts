import { chmodSync, existsSync, lstatSync, mkdirSync, readFileSync } from 'node:fs';
import { dirname } from 'node:path';

/**
 * Makes the folder of a socket file one that only this user can enter, which keeps other users'
 * programs from connecting. Fails when the folder belongs to somebody else.
 */
export function preparePrivateFolder(socketPath: string): void {
  const folder = dirname(socketPath);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const facts = lstatSync(folder);
  if (!facts.isDirectory() || facts.uid !== process.getuid?.()) {
    throw new Error(`${folder} is no folder of this user`);
  }
  if ((facts.mode & 0o777) !== 0o700) chmodSync(folder, 0o700);
}

/** Whether a running program listens there, as far as the system tells without connecting. */
export function isListening(socketPath: string): boolean {
  if (process.platform !== 'linux' || !existsSync(socketPath)) return false;
  try {
    return readFileSync('/proc/net/unix', 'utf8')
      .split('\n')
      .some((line) => line.endsWith(` ${socketPath}`));
  } catch {
    return false;
  }
}
