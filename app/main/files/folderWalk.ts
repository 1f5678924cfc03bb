import { exec } from 'node:child_process';
import type { Dirent } from 'node:fs';
import { readdir, realpath, stat } from 'node:fs/promises';
import { dirname, join, normalize, parse, relative, sep } from 'node:path';
import type { FolderPart, LocalFileRecord } from '@bridge';
import { path2unix } from '../common';

export const MOST_FILES = 100_000;
export const MOST_ENTRIES = 30_000;
/** So many entries are inspected at once, and handed on together. */
const PART_LENGTH = 500;

export interface FolderContent {
  files: LocalFileRecord[];
  /** Relative to the parent of the walked folder, with the platform's separators. */
  folders: string[];
}

export const tooManyFiles = () => new Error(`文件夹中包含超过${MOST_FILES}个文件，请分批操作`);
const tooManyEntries = () => new Error(`子文件夹中包含超过${MOST_ENTRIES}个文件，请分批操作`);

/**
 * Everything below a folder, in parts. Links are followed as long as they stay in the folder and
 * don't lead back to where the walk came from. What has vanished meanwhile is left out; what can't be
 * read is named, so that it fails alone.
 */
export async function* walkFolder(root: string): AsyncGenerator<FolderPart> {
  const base = dirname(normalize(root));
  const realRoot = await realpath(root);
  const queue = [{ path: normalize(root), chain: [realRoot] }];
  let part = emptyPart();
  let fileCount = 0;

  const inspect = async (entry: Dirent, folder: string, chain: string[]) => {
    const path = join(folder, entry.name);
    const place = join(chain.at(-1)!, entry.name);
    const real = entry.isSymbolicLink() ? await realpath(path).catch(() => undefined) : place;
    if (!real || !isInside(real, realRoot)) return;
    const facts = await stat(path).catch((error: unknown) => guessedFacts(entry, error));
    if (facts?.isFile()) {
      fileCount += 1;
      part.files.push(fileRecord(path, facts, relative(base, path)));
    }
    if (!facts?.isDirectory() || chain.includes(real)) return;
    queue.push({ path, chain: [...chain, real] });
    part.folders.push(path2unix(relative(base, path)));
  };

  for (const { path, chain } of queue) {
    const entries = await readdir(path, { withFileTypes: true }).catch((error: unknown) => {
      if (chain.length === 1) throw error;
      part.unreadable.push(path2unix(relative(base, path)));
      return [];
    });
    if (entries.length >= MOST_ENTRIES) throw tooManyEntries();
    while (entries.length > 0) {
      await Promise.all(entries.splice(0, PART_LENGTH).map((entry) => inspect(entry, path, chain)));
      if (Math.max(fileCount, queue.length - 1) > MOST_FILES) throw tooManyFiles();
      if (part.files.length + part.folders.length < PART_LENGTH) continue;
      yield part;
      part = emptyPart();
    }
  }
  yield part;
}

function emptyPart(): FolderPart {
  return { files: [], folders: [], unreadable: [] };
}

/** All that its folder tells of an entry that can't be inspected; nothing of one that is gone. */
function guessedFacts(entry: Dirent, error: unknown) {
  // A name that is no valid text can't be found again either, but its file is still there.
  const isGone =
    (error as NodeJS.ErrnoException).code === 'ENOENT' && !entry.name.includes('\uFFFD');
  return isGone ? undefined : Object.assign(entry, { size: 0, mtimeMs: 0, mtime: new Date(0) });
}

export function fileRecord(
  path: string,
  facts: { mtimeMs: number; mtime: Date; size: number },
  relativePath = '',
): LocalFileRecord {
  return {
    lastModified: Math.trunc(facts.mtimeMs),
    lastModifiedDate: facts.mtime,
    size: facts.size,
    name: parse(path).base,
    type: parse(path).ext,
    path: path2unix(path),
    relativePath: path2unix(relativePath),
  };
}

/**
 * Counts a tree's files with the system's own tools, much faster than a walk. It may stop at the
 * first one too many.
 */
export function countFiles(
  folder: string,
  platform: NodeJS.Platform = process.platform,
): Promise<number> {
  const command =
    platform === 'win32'
      ? 'dir /a:-d /s /b | find /c ":"'
      : `find . -type f | head -n ${MOST_FILES + 1} | wc -l`;
  return new Promise((resolve, reject) => {
    exec(command, { cwd: folder }, (error, output, complaints) => {
      if (error || complaints) reject(error ?? new Error(complaints));
      else resolve(parseInt(output, 10) || 0);
    });
  });
}

function isInside(path: string, root: string): boolean {
  return path === root || path.startsWith(root.endsWith(sep) ? root : root + sep);
}
