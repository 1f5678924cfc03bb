/*
 * Tries the lock with real sockets and files in temporary folders. Several `InstanceLock` objects
 * in one process stand for several starts of the program: one listens on the folder's socket, and
 * the others reach it there with their arguments.
 */
import { once } from 'node:events';
import { mkdtempSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { expect, it, onTestFinished, vi } from 'vitest';
import { instanceSocket, tellRunningInstance } from '@base/client/runningInstance';
import { InstanceLock } from './instanceLock';

// A socket's path may have only about a hundred bytes, so with 150 characters it can't lie in the
// folder itself.
it.each([10, 150])('is held once in a folder whose name has %i characters', async (length) => {
  const parent = mkdtempSync(join(tmpdir(), 'lock-'));
  const folder = join(parent, 'f'.repeat(length));
  onTestFinished(() => {
    rmSync(parent, { recursive: true });
    // Forced, as it may have gone with the parent already.
    rmSync(dirname(instanceSocket(folder)), { recursive: true, force: true });
  });
  const heard = vi.fn();
  const hear = (other: object, take: () => void) => (heard(other), take());
  const first = new InstanceLock(folder, hear);
  const second = new InstanceLock(folder, () => {});
  const start = { argv: ['zyvo://link'], workingFolder: '/' };
  expect(await first.take(start)).toBe(true);
  expect(await second.take(start)).toBe(false);
  expect(heard).toHaveBeenCalledExactlyOnceWith(start);
  first.release();
  // It never held the lock, but it remembers its first answer: without this the next `take` would
  // be false again.
  second.release();
  expect(await second.take(start)).toBe(true);
  second.release();
});

it('has a start that names another service wait for what the user says', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lock-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  let stay = () => {};
  const lock = new InstanceLock(folder, (_start, take) => (stay = take));
  const start = { argv: [], workingFolder: '/', service: 'http://192.168.1.20:21080' };
  await lock.take(start);
  const told = tellRunningInstance(instanceSocket(folder), start);
  // Longer than the 3000 ms after which the lock drops a silent connection, so this also shows
  // that the limit is lifted while the user is asked.
  expect(await Promise.race([told, delay(4000, 'waits')])).toBe('waits');
  stay();
  expect(await told).toBe('told');
  lock.release();
});

it('names the process that comes next, unless another has taken its place meanwhile', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lock-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const lock = new InstanceLock(folder, () => {});
  expect(await lock.take({ argv: [], workingFolder: '/' })).toBe(true);
  lock.release();
  const holder = join(folder, 'instance.pid');
  // Releasing leaves the file with this process's number, so 7 may replace it. After that it names
  // another process, and 8 is refused.
  lock.passOn(7);
  expect(readFileSync(holder, 'utf8')).toBe('7');
  lock.passOn(8);
  expect(readFileSync(holder, 'utf8')).toBe('7');
});

it('goes to one of two starts that come together after a crash', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lock-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const socket = instanceSocket(folder);
  const crashed = createServer().listen(socket);
  await once(crashed, 'listening');
  // A server that closes removes its socket, and a crashed one can't.
  renameSync(socket, `${socket}.left`);
  crashed.close();
  await once(crashed, 'close');
  // Now a socket file lies there on which nobody listens: both locks fail to listen, find nobody,
  // and have to replace it in turn.
  renameSync(`${socket}.left`, socket);

  const heard = vi.fn();
  const hear = (other: object, take: () => void) => (heard(other), take());
  const locks = [new InstanceLock(folder, hear), new InstanceLock(folder, hear)];
  const start = { argv: ['zyvo://link'], workingFolder: '/' };
  const taken = await Promise.all(locks.map((lock) => lock.take(start)));
  // Either may win, hence the sorting. The loser has told the winner of its start, which is
  // therefore heard once.
  expect(taken.sort()).toEqual([false, true]);
  expect(heard).toHaveBeenCalledExactlyOnceWith(start);
  for (const lock of locks) lock.release();
});
