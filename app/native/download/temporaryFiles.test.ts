import { createHash } from 'node:crypto';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { PartialFile, writeWholeFile } from './partialFile';
import { discardPartialFile, wouldHarmOthers } from './temporaryFiles';

const disk = vi.hoisted(() => ({ wrotePage: () => {} }));
vi.mock(import('node:fs'), async (original) => {
  const fs = await original();
  const writeSync = (file: number, bytes: Uint8Array, from: number, size: number, to: number) => {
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

it('knows a small file for its own wherever a crash ends the writing', async () => {
  const harms: boolean[] = [];
  disk.wrotePage = () => harms.push(wouldHarmOthers(target, sha1Of(large), large.length));
  const large = Buffer.alloc(10_000, 'large');
  await writeWholeFile(target, large, { replaces: false }, new AbortController().signal);
  disk.wrotePage = () => {};
  expect(harms).toEqual([false, false, false, false]);
  expect(readFileSync(target)).toEqual(large);
});
