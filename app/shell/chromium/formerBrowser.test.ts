/*
 * Calls `formerBrowserEnded` twice on one temporary folder: first to note the machine that used
 * it, then as 'this', with a lock laid in between. The lock goes if both names agree and stays if
 * they differ.
 */
import { mkdtempSync, readdirSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { formerBrowserEnded } from './formerBrowser';

it.each([
  ['forgets the lock of a browser that crashed before this machine was renamed', 'this', []],
  ["leaves another machine's lock", 'other', ['SingletonLock']],
])('%s', async (_what, lastUsedBy, left) => {
  const folder = mkdtempSync(join(tmpdir(), 'profile-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  await formerBrowserEnded(folder, lastUsedBy);
  // Its number is that of another program by now, which nobody waits for.
  symlinkSync(`former-name-${process.pid}`, join(folder, 'SingletonLock'));
  await formerBrowserEnded(folder, 'this');
  // The first call has left its note `machine` here.
  expect(readdirSync(folder).filter((name) => name !== 'machine')).toEqual(left);
});
