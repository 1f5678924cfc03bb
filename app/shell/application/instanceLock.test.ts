import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { instanceSocket } from '@base/client/runningInstance';
import { InstanceLock } from './instanceLock';

it.each([10, 150])('is held once in a folder whose name has %i characters', async (length) => {
  const parent = mkdtempSync(join(tmpdir(), 'lock-'));
  const folder = join(parent, 'f'.repeat(length));
  onTestFinished(() => {
    rmSync(parent, { recursive: true });
    rmSync(dirname(instanceSocket(folder)), { recursive: true, force: true });
  });
  const heard = vi.fn();
  const first = new InstanceLock(folder, heard);
  const second = new InstanceLock(folder, () => {});
  const start = { argv: ['zyvo://link'], workingFolder: '/' };
  expect(await first.take(start)).toBe(true);
  expect(await second.take(start)).toBe(false);
  expect(heard).toHaveBeenCalledExactlyOnceWith(start);
  first.release();
  second.release();
  expect(await second.take(start)).toBe(true);
  second.release();
});
