/*
 * Runs the pool against real files in a temporary folder and compares its results with digests
 * computed directly by Node.js. The cases cover sizes around the block limit, a file that changes
 * during reading, paths that can't be read and a file that grows.
 */
import { createHash, randomBytes } from 'node:crypto';
import { appendFileSync, mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { FileDigests } from './fileDigests';

const blockSize = 1 << 20;
const digests = new FileDigests(3);
let folder: string;

beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'digests-'));
});

afterAll(async () => {
  // The workers end first, so none still reads in the folder when it is removed.
  await digests.close();
  rmSync(folder, { recursive: true });
});

const sha1 = (bytes: Buffer) => createHash('sha1').update(bytes).digest('hex');

// Up to blockSize one reading is enough; from one byte more on, two passes share the work, and the
// last block may be short.
it.each([0, 1, blockSize, blockSize + 1, 5 * blockSize, 7 * blockSize + 12_345])(
  'digests a file of %i bytes and each of its blocks',
  async (size) => {
    const content = randomBytes(size);
    const path = join(folder, `${size}`);
    writeFileSync(path, content);
    const blocks: string[] = [];
    for (let from = 0; from < size; from += blockSize) {
      blocks.push(sha1(content.subarray(from, from + blockSize)));
    }
    const found = await digests.digestFile(path, blockSize).result;
    expect(found).toMatchObject({ sha1: sha1(content), blocks, size });
  },
);

it('notices a file that changes while it is read', async () => {
  const path = join(folder, 'changing');
  writeFileSync(path, '');
  // Gives the file 600 MiB without writing them, so that reading lasts long enough for a progress
  // report, which then changes the file.
  truncateSync(path, 600 * blockSize);
  const job = digests.digestFile(path, blockSize, () => appendFileSync(path, 'more'));
  await expect(job.result).rejects.toMatchObject({ reason: 'changed' });
});

it.each(['missing', '.'])('tells that "%s" can not be read', async (name) => {
  const job = digests.digestFile(join(folder, name), blockSize);
  await expect(job.result).rejects.toMatchObject({ reason: 'unreadable' });
});

it('follows a file that is still being written', async () => {
  const path = join(folder, 'growing');
  const content = randomBytes(3 * blockSize);
  writeFileSync(path, content.subarray(0, blockSize));
  const job = digests.digestGrowing(path, content.length, ['sha1', 'md5']);
  job.advance(blockSize);
  // The bytes must be there before they are announced, as a read that finds none fails the job.
  appendFileSync(path, content.subarray(blockSize));
  job.advance(content.length);
  expect(await job.result).toEqual([
    sha1(content),
    createHash('md5').update(content).digest('hex'),
  ]);
});
