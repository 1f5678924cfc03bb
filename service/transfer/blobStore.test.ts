import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import Sqlite from 'better-sqlite3';
import { expect, it, onTestFinished, vi } from 'vitest';
import { Commits } from '../store/commits';
import { BlobStore } from './blobStore';

const shaOf = (start: string) => start.padEnd(40, '0');

it('flushes each folder with new names once for a commit, and commits nothing without that', async () => {
  const home = mkdtempSync(join(tmpdir(), 'drive-blobs-'));
  onTestFinished(() => rmSync(home, { recursive: true }));
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0);
  onTestFinished(() => clock.mockRestore());
  const database = new Sqlite(':memory:').exec('CREATE TABLE contents (sha)');
  const flushed: [string, number][] = [];
  const flush = vi.fn((folder: string) => {
    flushed.push([relative(home, folder), readdirSync(folder).length]);
  });
  const blobs = new BlobStore(join(home, 'blobs'), flush);
  const commits = new Commits(database);
  commits.beforeEach(() => blobs.flushNames());
  const add = (sha: string) =>
    commits.run(() => {
      blobs.add(Buffer.from(sha), sha);
      database.prepare('INSERT INTO contents VALUES (?)').run(sha);
    });

  writeFileSync(join(home, 'large'), 'large');
  await blobs.adopt(join(home, 'large'), shaOf('bb'));
  await Promise.all([add(shaOf('aa1')), add(shaOf('aa2'))]);
  expect(flushed).toHaveLength(4);
  expect(Object.fromEntries(flushed)).toEqual({ '': 1, blobs: 2, 'blobs/aa': 2, 'blobs/bb': 1 });

  flush.mockImplementationOnce(() => {
    throw new Error('EIO');
  });
  await expect(add(shaOf('aa3'))).rejects.toThrow('EIO');
  expect(database.prepare('SELECT count(*) FROM contents').pluck().get()).toBe(2);
});

it('makes a content whole that a crash cut off, when it comes again', async () => {
  const home = mkdtempSync(join(tmpdir(), 'drive-blobs-'));
  onTestFinished(() => rmSync(home, { recursive: true }));
  const blobs = new BlobStore(home);
  const [sha, content] = [shaOf('aa'), Buffer.from('whole')];
  await blobs.bring(content, sha, () => true);
  writeFileSync(blobs.path(sha), 'who');
  await Promise.all([1, 2].map(() => blobs.bring(content, sha, () => true)));
  expect(readFileSync(blobs.path(sha), 'utf8')).toBe('whole');
  expect(readdirSync(home)).toEqual(['aa']);
});
