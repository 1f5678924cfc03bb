/*
 * Checks on a real temporary folder how unfinished downloads are written, recognised, continued
 * and removed. Each test gets a folder of its own, so a listing of it shows exactly what was left
 * behind. Only `writeSync` is replaced, to play a full disk on demand; all else reaches the file
 * system.
 */
import { createHash } from 'node:crypto';
import {
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { PartialFile, writeWholeFile } from './partialFile';
import { discardPartialFile, lookAtTarget } from './temporaryFiles';

/**
 * `vi.mock` is moved above the imports, so the switch it uses has to be hoisted too.
 */
const disk = vi.hoisted(() => ({ isFull: false }));
vi.mock(import('node:fs'), async (original) => {
  const fs = await original();
  const writeSync = (...args: [number, Uint8Array, number, number, number]) => {
    if (disk.isFull) throw Object.assign(new Error(), { code: 'ENOSPC' });
    return fs.writeSync(...args);
  };
  return { ...fs, writeSync: writeSync as typeof fs.writeSync };
});

/**
 * Four bytes: the sizes and positions of 4 below come from here.
 */
const content = Buffer.from('four');
const sha1Of = (bytes: Buffer) => createHash('sha1').update(bytes).digest('hex');
const sha1 = sha1Of(content);
let folder: string;
let target: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'temporary-'));
  target = join(folder, 'x');
});

afterEach(() => rmSync(folder, { recursive: true }));

// Even data with the right content counts as foreign when no state tells what it is.
it.each([
  ['x.zvdl', 'mine'],
  ['x.zvcfg', '{"sha1":7}'],
  ['xv1.zvcfg', 'null'],
  ['x.zvdl', 'four'],
])('takes a lone %s with "%s" for nothing to go on with', (name, text) => {
  writeFileSync(join(folder, name), text);
  expect(lookAtTarget({ target, sha1, size: content.length }).leftovers).toBe('other');
});

it('finds a place beside the longest names, one for each', async () => {
  // 255 characters leave no room for an ending, and both names share their first 248, so merely
  // cutting them would make the two downloads collide.
  const names = ['one.txt', 'two.txt'].map((end) => 'a'.repeat(255 - end.length) + end);
  const files = names.map((name) => PartialFile.open(join(folder, name), sha1, content.length));
  for (const file of files) file.write(content, 0);
  for (const file of files) {
    await file.complete({ replaces: false }, new AbortController().signal);
    file.close();
  }
  expect(readdirSync(folder).sort()).toEqual(names);
});

it('goes on with what was saved of this content alone', () => {
  const file = PartialFile.open(target, sha1, 5_000_000);
  file.write(content, 0);
  file.save();
  file.close();
  // One byte more in size is another content, though target and digest are the same.
  const leftovers = [5_000_000, 5_000_001].map(
    (size) => lookAtTarget({ target, sha1, size }).leftovers,
  );
  expect(leftovers).toEqual(['same', 'other']);
  expect(PartialFile.open(target, sha1, 5_000_000).done.total).toBe(4);
  discardPartialFile(target);
  expect(readdirSync(folder)).toEqual([]);
});

it('leaves nothing of a small file that is stopped while it is flushed', async () => {
  const stop = new AbortController();
  const written = writeWholeFile(target, content, { replaces: false }, stop.signal);
  // No `await` before this: the data is written by now and its flush is under way. The folder must
  // be empty at once, not only when the promise settles.
  stop.abort();
  expect(readdirSync(folder)).toEqual([]);
  await expect(written).rejects.toThrow();
});

it.each(['x.zvdl', 'x.zvcfg', 'xv1.zvcfg'])(
  'writes through no link that others lay under %s, and goes on from none',
  async (name) => {
    const of = { sha1, size: 5_000_000 };
    const secret = join(folder, 'secret');
    // Puts a link in place of whatever lies under the name. It is laid before the start, before
    // the saves and before the small file, so each way of opening meets it.
    const lay = () => {
      rmSync(join(folder, name), { force: true });
      symlinkSync(secret, join(folder, name));
    };
    writeFileSync(secret, 'of the user');
    lay();
    const begun = PartialFile.open(target, of.sha1, of.size);
    begun.write(content, 0);
    lay();
    // Saves go to the two state files in turn, so it takes two to touch both.
    begun.save();
    begun.save();
    begun.close();
    const continued = PartialFile.open(target, of.sha1, of.size);
    continued.write(content, 4);
    continued.close();
    lay();
    const stop = new AbortController();
    await writeWholeFile(target, content, { replaces: false }, stop.signal);
    expect(readFileSync(secret, 'utf8')).toBe('of the user');
    expect(readFileSync(target)).toEqual(content);
  },
);

it('tells a full disk, whatever the size of the file', async () => {
  disk.isFull = true;
  // Resets the switch even when the test fails; the mock is shared by the whole file.
  onTestFinished(() => void (disk.isFull = false));
  const large = PartialFile.open(target, sha1, 5_000_000);
  // The large file fails in `write` itself, the small one through its promise; both turn `ENOSPC`
  // into -8004.
  expect(() => large.write(content, 0)).toThrow(expect.objectContaining({ code: -8004 }));
  large.close();
  const small = writeWholeFile(target, content, { replaces: false }, new AbortController().signal);
  await expect(small).rejects.toMatchObject({ code: -8004 });
});
