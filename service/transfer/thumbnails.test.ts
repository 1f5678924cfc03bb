/*
 * Checks that a wish which has waited too long for another's picture starts a making of its own,
 * and that the first success ends the rest. The reader here answers asker 2 alone; for asker 1 it
 * settles only when aborted.
 */
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import type { Readers, Wish } from '../readers';
import { BlobStore } from './blobStore';
import { Thumbnails } from './thumbnails';

it('makes a picture for whoever comes next when the first one has to wait for long', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'thumbnails-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const read = ({ asker, signal }: Wish) =>
    new Promise((resolve, reject) => {
      signal!.addEventListener('abort', () => reject(signal!.reason as Error));
      if (asker === 2) resolve(Buffer.from('small'));
    });
  const blobs = new BlobStore(folder);
  const thumbnails = new Thumbnails(folder, blobs, { read } as unknown as Readers);
  const sha = 'a'.repeat(40);
  // The third wish succeeds after the two seconds of patience, and its abort lets the hanging ones
  // answer the same path.
  const pictures = [1, 1, 2].map((asker) => thumbnails.get(asker, sha, 64));
  const path = join(folder, `${sha}-64.webp`);
  expect(await Promise.all(pictures)).toEqual([path, path, path]);
  expect(readdirSync(folder)).toEqual([`${sha}-64.webp`, 'unfinished']);
});
