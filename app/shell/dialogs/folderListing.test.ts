import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { listFolder } from './folderListing';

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
  expect(all).toHaveLength(5502);
  expect(all.slice(0, 4)).toEqual(['trip', 'way to it', '0.jpg', '1.jpg']);
});

it('shows the nearest folder above one that is not there', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'listing-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeFileSync(join(folder, 'a.txt'), 'a');
  const listing = await listFolder(join(folder, 'Documents', 'trip'), true);
  expect([listing.path, listing.problem]).toEqual([folder, undefined]);
  expect((await listFolder(join(folder, 'a.txt'), true)).problem).toBe('无法打开此文件夹');
});
