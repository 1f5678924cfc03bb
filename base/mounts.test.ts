import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, it, vi } from 'vitest';
import { serverAnswers } from './mounts';

const system = vi.hoisted(() => ({ mounts: '' }));

vi.mock(import('node:fs'), async (original) => {
  const fs = await original();
  const readFileSync = ((...args: Parameters<typeof fs.readFileSync>) =>
    args[0] === '/proc/self/mounts'
      ? system.mounts
      : fs.readFileSync(...args)) as typeof fs.readFileSync;
  return { ...fs, readFileSync };
});

const folder = mkdtempSync(join(tmpdir(), 'mounts-'));

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
});

it('asks servers alone, and gives up one that does not answer', async () => {
  system.mounts = `/dev/sda1 / ext4\nnas:/photos ${folder}/photos nfs4\nnas:/films ${folder}/films nfs4`;
  expect(serverAnswers(folder)).toBeUndefined();
  expect(await serverAnswers(join(folder, 'photos/2024'))).toBe(true);

  writeFileSync(join(folder, 'stat'), '#!/bin/sh\nexec sleep 60\n');
  chmodSync(join(folder, 'stat'), 0o755);
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const answer = serverAnswers(join(folder, 'films'));
  vi.runAllTimers();
  expect(await answer).toBe(false);
});
