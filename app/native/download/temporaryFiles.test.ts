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
import { discardPartialFile, wouldHarmOthers } from './temporaryFiles';

const disk = vi.hoisted(() => ({ isFull: false, wrotePage: () => {} }));
vi.mock(import('node:fs'), async (original) => {
  const fs = await original();
  const writeSync = (file: number, bytes: Uint8Array, from: number, size: number, to: number) => {
    if (disk.isFull) throw Object.assign(new Error(), { code: 'ENOSPC' });
    const written = fs.writeSync(file, bytes, from, Math.min(size, 4096), to);
    disk.wrotePage();
    return written;
  };
  return { ...fs, writeSync: writeSync as typeof fs.writeSync };
});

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

it.each([
  ['x.zvdl', 'mine', true],
  ['x.zvcfg', '{"a":1}', true],
  ['xv1.zvcfg', 'null', true],
  ['x.zvdl', 'four', false],
])('never discards a lone %s with "%s"; a download would harm it: %s', (name, text, harms) => {
  writeFileSync(join(folder, name), text);
  expect(wouldHarmOthers(target, sha1, content.length)).toBe(harms);
  discardPartialFile(target);
  expect(readdirSync(folder)).toEqual([name]);
});

it('knows the data of a download that died before its first save', () => {
  const file = PartialFile.open(target, sha1, 5_000_000);
  file.write(content, 0);
  file.close();
  expect(wouldHarmOthers(target, sha1, 5_000_000)).toBe(false);
  discardPartialFile(target);
  expect(readdirSync(folder)).toEqual([]);
});

it('leaves nothing of a small file that is stopped while it is flushed', async () => {
  const stop = new AbortController();
  const written = writeWholeFile(target, content, { replaces: false }, stop.signal);
  stop.abort();
  expect(readdirSync(folder)).toEqual([]);
  await expect(written).rejects.toThrow();
});

it.each(['x.zvdl', 'x.zvcfg', 'xv1.zvcfg'])(
  'writes through no link that others lay under %s, and goes on from none',
  async (name) => {
    const of = { sha1, size: 5_000_000 };
    const secret = join(folder, 'secret');
    const lay = () => {
      rmSync(join(folder, name), { force: true });
      symlinkSync(secret, join(folder, name));
    };
    writeFileSync(secret, 'of the user');
    lay();
    const begun = PartialFile.open(target, of.sha1, of.size);
    begun.write(content, 0);
    lay();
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

it('knows a small file for its own wherever a crash ends the writing', async () => {
  const harms: boolean[] = [];
  disk.wrotePage = () => harms.push(wouldHarmOthers(target, sha1Of(large), large.length));
  const large = Buffer.alloc(10_000, 'large');
  await writeWholeFile(target, large, { replaces: false }, new AbortController().signal);
  disk.wrotePage = () => {};
  expect(harms).toEqual([false, false, false, false]);
  expect(readFileSync(target)).toEqual(large);
});

it('tells a full disk, whatever the size of the file', async () => {
  disk.isFull = true;
  onTestFinished(() => void (disk.isFull = false));
  const large = PartialFile.open(target, sha1, 5_000_000);
  expect(() => large.write(content, 0)).toThrow(expect.objectContaining({ code: -8004 }));
  large.close();
  const small = writeWholeFile(target, content, { replaces: false }, new AbortController().signal);
  await expect(small).rejects.toMatchObject({ code: -8004 });
});
