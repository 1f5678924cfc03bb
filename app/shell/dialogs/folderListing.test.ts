/*
 * Checks folder listings against real temporary folders, which each test removes again when it
 * finishes. Only the module for mounts is replaced in part: a path that ends in `/nas` plays a
 * server that never answers, while other paths reach the disk as usual.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { listFolder, listNewFolder } from './folderListing';

// The spread keeps the rest real, including the ServerAwayError class that listFolder and inspect
// test with `instanceof`.
vi.mock(import('@base/mounts'), async (original) => {
  const mounts = await original();
  const isAway = (path: string) => path.endsWith('/nas');
  const callFor: typeof mounts.callFor = (path, call) =>
    isAway(path) ? Promise.reject(new mounts.ServerAwayError()) : call();
  // A promise that never settles makes leadsOn wait out its PATIENCE of 1000 ms; `undefined`
  // counts there as an answer.
  const serverAnswers = (path: string) =>
    isAway(path) ? new Promise<boolean>(() => {}) : undefined;
  return { ...mounts, callFor, serverAnswers };
});

it('shows what lies beside a link to a server that is away', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'listing-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeFileSync(join(folder, 'a.txt'), 'a');
  // The target need not exist, since the mock goes by the link's own path and inspect returns
  // before it calls stat.
  symlinkSync('/mnt/nas', join(folder, 'nas'));
  const { entries } = await listFolder(folder, true);
  expect(entries.map(({ name, isFolder }) => [name, isFolder])).toEqual([
    ['nas', true],
    ['a.txt', false],
  ]);
  // Opened directly, the link fails in callFor, and the error's own message becomes the problem.
  const inside = await listFolder(join(folder, 'nas'), true);
  expect(inside.problem).toBe('文件夹所在的服务器没有应答');
});

it('lists all of a large folder, and its folders first', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'listing-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  for (let number = 0; number < 5500; number++) writeFileSync(join(folder, `${number}.jpg`), '1');
  mkdirSync(join(folder, 'trip'));
  symlinkSync(join(folder, 'trip'), join(folder, 'way to it'));
  symlinkSync(join(folder, 'nowhere'), join(folder, 'way to nothing'));
  const namesOf = async (withFiles: boolean) =>
    (await listFolder(folder, withFiles)).entries.map(({ name }) => name);
  expect(await namesOf(false)).toEqual(['trip', 'way to it']);
  const all = await namesOf(true);
  // 5500 files, the folder and the link to it; the dangling link is dropped because stat fails on
  // it.
  expect(all).toHaveLength(5502);
  expect(all.slice(0, 4)).toEqual(['trip', 'way to it', '0.jpg', '1.jpg']);
});

it('shows the nearest folder above one that is not there', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'listing-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeFileSync(join(folder, 'a.txt'), 'a');
  // Both levels are missing, so listFolder climbs twice.
  const listing = await listFolder(join(folder, 'Documents', 'trip'), true);
  expect([listing.path, listing.problem]).toEqual([folder, undefined]);
  // Reading a file as a folder fails, but not with ENOENT, so nothing climbs and the problem is
  // told.
  expect((await listFolder(join(folder, 'a.txt'), true)).problem).toBe('无法打开此文件夹');
});

it('makes a folder and shows it, or says that it could not', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'listing-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const made = await listNewFolder(join(folder, 'Trip'));
  expect([made.path, made.problem]).toEqual([join(folder, 'Trip'), undefined]);
  writeFileSync(join(folder, 'a.txt'), 'a');
  // The first fails because mkdir makes no missing parents, the second because a file has the
  // name; either way the listing falls back to the temporary folder.
  for (const taken of [join('none', 'Trip'), 'a.txt']) {
    const refused = await listNewFolder(join(folder, taken));
    expect([refused.path, refused.problem]).toEqual([folder, '无法在这里新建文件夹']);
  }
});
