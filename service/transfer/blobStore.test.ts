/*
 * Runs the store against real temporary folders, since what counts is which names and bytes lie on
 * the disk at a given moment. A spy in place of the flush notes how full each folder is when its
 * turn comes, and an SQLite table in memory shows what a commit kept. Damage is played by cutting
 * a file short or taking a folder away between two calls.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, relative } from 'node:path';
import Sqlite from 'better-sqlite3';
import { expect, it, onTestFinished, vi } from 'vitest';
import { Commits } from '../store/commits';
import { BlobStore, contentPath, type Brought } from './blobStore';
import * as contentFiles from './contentFiles';

// The real functions still run, but calls from this thread are counted; a worker loads its own
// copy, which the count doesn't see.
vi.mock('./contentFiles', { spy: true });

/**
 * Gives the 40 hex digits that `contentPath` demands. The first two pick the folder, so aa1 and
 * aa2 share one.
 */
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
  const blobs = new BlobStore(join(home, 'blobs'), undefined, flush);
  const commits = new Commits(database);
  commits.beforeEach(() => blobs.flushNames());
  const add = (sha: string) =>
    commits.run(() => {
      blobs.addEmpty(sha);
      database.prepare('INSERT INTO contents VALUES (?)').run(sha);
    });

  writeFileSync(join(home, 'large'), 'large');
  await blobs.adopt(join(home, 'large'), shaOf('bb'));
  await Promise.all([add(shaOf('aa1')), add(shaOf('aa2'))]);
  // `Object.fromEntries` would hide a folder flushed twice, so the calls are counted first.
  expect(flushed).toHaveLength(4);
  // The home folder holds 1 name because `adopt` has renamed `large` away. The 2 under `blobs/aa`
  // show that both additions were there before its single flush.
  expect(Object.fromEntries(flushed)).toEqual({ '': 1, blobs: 256, 'blobs/aa': 2, 'blobs/bb': 1 });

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
  await blobs.bring(content, sha);
  // Neither digest of the cut file matches, so `checkPlace` lets it be replaced. The second call
  // waits for the first and finds the whole content.
  writeFileSync(contentPath(home, sha), 'who');
  await Promise.all([1, 2].map(() => blobs.bring(content, sha)));
  expect(readFileSync(contentPath(home, sha), 'utf8')).toBe('whole');
  expect(readdirSync(home).filter((name) => name.startsWith('arriving'))).toEqual([]);
});

it('brings many contents by a thread of its own once that has started, all or none', async () => {
  const home = mkdtempSync(join(tmpdir(), 'drive-blobs-'));
  // Nothing is known to a commit, so letting go deletes the file and each round starts without it.
  const blobs = new BlobStore(home, () => false);
  onTestFinished(async () => {
    await blobs.close();
    rmSync(home, { recursive: true });
  });
  const texts = ['first', 'second', 'third'];
  const sizes = texts.map(({ length }) => length);
  const bring = () => blobs.bringAll(Buffer.from(texts.join('')), sizes);
  const read = ({ content }: Brought) => readFileSync(contentPath(home, content.sha), 'utf8');
  const here = vi.mocked(contentFiles.carryOut);
  const bringThere = async () => {
    here.mockClear();
    const brought = await bring();
    expect(brought.map(read)).toEqual(texts);
    for (const { letGo } of brought) letGo();
    return here.mock.calls.length;
  };
  await expect.poll(bringThere, { timeout: 20_000 }).toBe(0);

  const [{ content, letGo }, ...others] = await bring();
  for (const each of [letGo, ...others.map((other) => other.letGo)]) each();
  // The store makes its folders only once, so the next write into this one fails with ENOENT, and
  // what was written beside it must go too.
  rmSync(dirname(contentPath(home, content.sha)), { recursive: true });
  await expect(bring()).rejects.toThrow('ENOENT');
  expect(others.filter((other) => existsSync(contentPath(home, other.content.sha)))).toEqual([]);
});
