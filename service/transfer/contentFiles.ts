import { closeSync, open as openWithCallback, renameSync, rmSync, writeFileSync } from 'node:fs';
import { createHash } from 'node:crypto';
import { dirname } from 'node:path';
import { promisify } from 'node:util';
import { threadId } from 'node:worker_threads';
import { DiskFlush, flushFolder } from '@base/diskFlush';

export interface Content {
  sha: string;
  md5: string;
  size: number;
}

const openFile = promisify(openWithCallback);
/** Of temporary files, used again and again: a crash leaves few. */
const freeNumbers: number[] = [];
let numbers = 0;

/** Contents, one after the other. Without `places` they are only digested. */
export interface ContentOrder {
  body: Uint8Array;
  sizes: number[];
  places?: { paths: string[]; temporary: string };
}

export async function carryOut({ body, sizes, places }: ContentOrder): Promise<Content[]> {
  let end = 0;
  const parts = sizes.map((size) => body.subarray(end, (end += size)));
  if (!places) return parts.map(contentOf);
  const { paths, temporary } = places;
  const writing = parts.map((part, index) => writeContent(paths[index], part, temporary));
  // What fails leaves nothing under way behind it.
  for (const written of await Promise.allSettled(writing)) {
    if (written.status === 'rejected') throw written.reason;
  }
  return [];
}

export function contentOf(bytes: Uint8Array): Content {
  const digest = (name: string) => createHash(name).update(bytes).digest('hex');
  return { sha: digest('sha1'), md5: digest('md5'), size: bytes.length };
}

/**
 * Puts a small content in its place. It lies on the disk with its name then. Where something is there
 * already, that is replaced by way of a file whose name begins with `temporary`.
 */
export async function writeContent(path: string, content: Uint8Array, temporary: string) {
  try {
    // Nobody looks for it yet, so it may grow in its place.
    await writeFlushed(path, 'wx', content);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    await replace(path, content, temporary);
  }
}

async function replace(path: string, content: Uint8Array, temporary: string): Promise<void> {
  const number = freeNumbers.pop() ?? (numbers += 1);
  const written = `${temporary}-${threadId}-${number}`;
  try {
    await writeFlushed(written, 'w', content);
    renameSync(written, path);
  } catch (error) {
    rmSync(written, { force: true });
    throw error;
  } finally {
    freeNumbers.push(number);
  }
  await flushFolder(dirname(path));
}

/** A new name goes to the disk beside its content. */
async function writeFlushed(path: string, flag: 'w' | 'wx', content: Uint8Array): Promise<void> {
  // Awaited, since it waits for flushes that are under way.
  const file = await openFile(path, flag, 0o600);
  try {
    writeFileSync(file, content);
    const name = flag === 'wx' ? flushFolder(dirname(path)) : undefined;
    await Promise.all([new DiskFlush(file).end(), name]);
  } finally {
    closeSync(file);
  }
}
