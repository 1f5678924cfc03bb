/*
 * Runs the mount lookup against a made-up table and a real temporary folder. The mocked read
 * returns `system.mounts` in place of the system's table, so each test sets that text before its
 * first call into the module. A script named `stat`, found first on PATH, plays a server that
 * hangs, and fake timers pass the waiting time.
 */
import { chmodSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest';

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
let mounts: typeof import('./mounts');

beforeEach(async () => {
  // What it knows of the table holds for a second.
  vi.resetModules();
  mounts = await import('./mounts');
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

afterAll(() => rmSync(folder, { recursive: true }));

it('asks servers alone, and gives up one that does not answer', async () => {
  system.mounts = `/dev/sda1 / ext4\nnas:/photos ${folder}/photos nfs4\nnas:/films ${folder}/films nfs4`;
  const { serverAnswers, callFor } = mounts;
  expect(serverAnswers(folder)).toBeUndefined();
  // Nothing is really mounted here: the real `stat` fails at once for the unknown name, and a
  // failure is an answer too.
  expect(await serverAnswers(join(folder, 'photos/2024'))).toBe(true);

  writeFileSync(join(folder, 'stat'), '#!/bin/sh\nexec sleep 60\n');
  chmodSync(join(folder, 'stat'), 0o755);
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const answer = serverAnswers(join(folder, 'films'));
  vi.runAllTimers();
  expect(await answer).toBe(false);
  const call = vi.fn(async () => 'answer');
  // Takes up the answer just found, which holds for a second of real time, as `performance` isn't
  // faked here.
  await expect(callFor(join(folder, 'films/a.mp4'), call)).rejects.toThrow('没有应答');
  expect(call).not.toHaveBeenCalled();
  expect(await callFor(folder, call)).toBe('answer');
});

it('gives up a call that stands still when its server goes away', async () => {
  system.mounts = `nas:/music ${folder}/music nfs4`;
  vi.useFakeTimers({ toFake: ['setInterval', 'setTimeout', 'performance'] });
  let hasBegun = () => {};
  const begun = new Promise<void>((resolve) => (hasBegun = resolve));
  const still = mounts.callFor(join(folder, 'music/a.mp3'), () => {
    hasBegun();
    return new Promise(() => {});
  });
  const end = still.catch((error: Error) => error);
  // The real `stat` has to answer the first question before the script replaces it, or the call
  // would be refused before it began.
  await begun;
  vi.stubEnv('PATH', folder);
  writeFileSync(join(folder, 'stat'), '#!/bin/sh\nexec /bin/sleep 60\n');
  chmodSync(join(folder, 'stat'), 0o755);
  // At 10,000 ms the interval asks again, since the first answer held for only 1000; that question
  // runs out another 10,000 later.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(await end).toBeInstanceOf(mounts.ServerAwayError);
});

it('finds the server behind links, and asks it nothing', () => {
  system.mounts = `/dev/sda1 / ext4\nnas:/share ${folder}/nas nfs4`;
  mkdirSync(join(folder, 'home/deep'), { recursive: true });
  const link = (target: string, name: string) => symlinkSync(target, join(folder, 'home', name));
  link('../nas', 'share');
  link(join(folder, 'home/share/films'), 'deep/films');
  link('circle', 'circle');
  link('deep', 'near');
  // On the server itself, where nothing may be looked at.
  mkdirSync(join(folder, 'nas'));
  symlinkSync(folder, join(folder, 'nas/back'));
  const servers = [
    'share',
    'share/a.jpg',
    'near/films/a.mp4',
    'share/back/a',
    'near/a',
    'circle/a',
  ];
  // `near/films/a.mp4` passes three links: near to deep, films to home/share/films, share to
  // ../nas. `share/back/a` stops at nas, so `back` is not read. `circle/a` goes round 40 times and
  // then counts as local.
  const found = servers.map((path) => mounts.serverOf(join(folder, 'home', path)));
  const nas = join(folder, 'nas');
  expect(found).toEqual([nas, nas, nas, nas, undefined, undefined]);
});
