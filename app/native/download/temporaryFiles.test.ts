import { createHash } from 'node:crypto';
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { PartialFile, writeWholeFile } from './partialFile';
import { discardPartialFile, wouldHarmOthers } from './temporaryFiles';

const content = Buffer.from('four');
const sha1 = createHash('sha1').update(content).digest('hex');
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
