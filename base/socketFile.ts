import { createHash } from 'node:crypto';
import { chmodSync, existsSync, lstatSync, mkdirSync } from 'node:fs';
import { Socket } from 'node:net';
import { userInfo } from 'node:os';
import { dirname, join } from 'node:path';
import { isOwnSocket } from './ownSocket.mjs';

/** The shortest limit of the systems that have socket files, less the closing zero. */
const LONGEST_PATH = 103;
const hasSocketFiles = process.platform !== 'win32';

/**
 * A socket file in the folder. Where its path would be too long it lies in a folder that stands for
 * this one, at the same place for every program of the user, whatever their environments say. On Windows
 * it is a pipe.
 */
export function socketPath(folder: string, name: string): string {
  const path = join(folder, name);
  if (hasSocketFiles && Buffer.byteLength(path) <= LONGEST_PATH) return path;
  const digest = createHash('sha256').update(folder).digest('hex').slice(0, 12);
  return hasSocketFiles
    ? join('/tmp', `Zyvo-${userInfo().uid}-${digest}`, name)
    : String.raw`\\.\pipe\Zyvo-${digest}-${name}`;
}

/** Not where another user has made the folder first, and would hear what is meant for this one's program. */
export function connectToFile(socketPath: string): Socket {
  const socket = new Socket();
  const folder = dirname(socketPath);
  const owner = process.getuid && lstatSync(folder, { throwIfNoEntry: false })?.uid;
  if (owner === process.getuid?.()) return socket.connect(socketPath);
  return socket.destroy(new Error(`${folder} is no folder of this user`));
}

/**
 * Makes the folder of a socket file one that only this user can enter, which keeps other users'
 * programs from connecting. Fails when the folder belongs to somebody else.
 */
export function preparePrivateFolder(socketPath: string): void {
  if (!hasSocketFiles) return;
  const folder = dirname(socketPath);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const facts = lstatSync(folder);
  if (!facts.isDirectory() || facts.uid !== process.getuid?.()) {
    throw new Error(`${folder} is no folder of this user`);
  }
  if ((facts.mode & 0o777) !== 0o700) chmodSync(folder, 0o700);
}

/** Once a program listens there. A pipe takes no messages of other users anyway. */
export function closeToOthers(socketPath: string): void {
  if (hasSocketFiles) chmodSync(socketPath, 0o600);
}

/** Whether a running program of this user listens there, as far as the system tells without connecting. */
export function isListening(socketPath: string): boolean {
  return existsSync(socketPath) && isOwnSocket(socketPath);
}
