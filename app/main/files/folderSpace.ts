import { lstat, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';

/** Bytes of all files below the path; links count for nothing. */
export async function measure(path: string): Promise<number> {
  const facts = await lstat(path);
  if (facts.isFile()) return facts.size;
  if (!facts.isDirectory()) return 0;
  let total = 0;
  for (const name of await readdir(path)) total += await measure(join(path, name));
  return total;
}

/** Deletes the folder's entries, oldest first, until so many bytes are free. */
export async function trim(
  folder: string,
  bytes: number,
  isNeeded: (path: string) => boolean,
): Promise<void> {
  const paths = (await readdir(folder)).map((name) => join(folder, name));
  const entries = await Promise.all(
    paths
      .filter((path) => !isNeeded(path))
      .map(async (path) => ({
        path,
        modified: (await lstat(path)).mtimeMs,
        size: await measure(path),
      })),
  );
  entries.sort((one, other) => one.modified - other.modified);
  let left = bytes;
  for (const { path, size } of entries) {
    if (left <= 0) return;
    await rm(path, { recursive: true });
    left -= size;
  }
}
