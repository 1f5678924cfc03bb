import { lstat, readdir, rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';

/** Bytes of all files below the path. Links count for nothing, and so does what can't be read. */
export async function measure(path: string, failed: (error: unknown) => void): Promise<number> {
  // Behind a slash at the end, a link would be followed.
  const place = resolve(path);
  try {
    const facts = await lstat(place);
    if (facts.isFile()) return facts.size;
    if (!facts.isDirectory()) return 0;
    let total = 0;
    for (const name of await readdir(place)) total += await measure(join(place, name), failed);
    return total;
  } catch (error) {
    failed(error);
    return 0;
  }
}

/**
 * Deletes the folder's entries, oldest first, until so many bytes are free. One that can't be deleted
 * keeps none of the others.
 */
export async function trim(
  folder: string,
  bytes: number,
  isNeeded: (path: string) => boolean,
  failed: (error: unknown) => void,
): Promise<void> {
  const place = resolve(folder);
  if ((await lstat(place)).isSymbolicLink()) return;
  const paths = (await readdir(place)).map((name) => join(place, name));
  const entries = await Promise.all(
    paths.map(async (path) => ({
      path,
      modified: (await lstat(path)).mtimeMs,
      size: await measure(path, failed),
    })),
  );
  entries.sort((one, other) => one.modified - other.modified);
  let left = bytes;
  for (const { path, size } of entries) {
    if (left <= 0) return;
    // Only now, for a program may have written there meanwhile.
    if (isNeeded(path)) continue;
    await rm(path, { recursive: true }).then(() => (left -= size), failed);
  }
}
