import { exec } from 'node:child_process';
import { readdir, realpath, stat } from 'node:fs/promises';
import { basename, dirname, join, normalize, parse, relative, sep } from 'node:path';
import type { LocalFileRecord } from '@bridge';
import { path2unix } from '../common';

export const MOST_FILES = 100_000;
export const MOST_ENTRIES = 30_000;

export interface FolderContent {
  files: LocalFileRecord[];
  /** Relative to the parent of the walked folder, with the platform's separators. */
  folders: string[];
}

export const tooManyFiles = () => new Error(`文件夹中包含超过${MOST_FILES}个文件，请分批操作`);
const tooManyEntries = () => new Error(`子文件夹中包含超过${MOST_ENTRIES}个文件，请分批操作`);

/**
 * Everything below a folder. Links are followed as long as they stay in the folder and don't
 * lead back to where the walk came from; a folder that can't be read fails the walk.
 */
export async function walkFolder(root: string): Promise<FolderContent> {
  const base = dirname(normalize(root));
  const realRoot = await realpath(root);
  const content: FolderContent = { files: [], folders: [] };
  const queue = [{ path: normalize(root), chain: [realRoot] }];

  const inspect = async (path: string, chain: string[], isLink: boolean) => {
    const place = join(chain.at(-1)!, basename(path));
    const real = isLink ? await realpath(path).catch(() => undefined) : place;
    if (!real || !isInside(real, realRoot)) return;
    const facts = await stat(path);
    if (facts.isFile()) content.files.push(fileRecord(path, facts, relative(base, path)));
    if (!facts.isDirectory() || chain.includes(real)) return;
    queue.push({ path, chain: [...chain, real] });
    content.folders.push(relative(base, path));
  };

  for (let next = queue.shift(); next; next = queue.shift()) {
    const { path, chain } = next;
    const entries = await readdir(path, { withFileTypes: true });
    if (entries.length >= MOST_ENTRIES) throw tooManyEntries();
    await Promise.all(
      entries.map((entry) => inspect(join(path, entry.name), chain, entry.isSymbolicLink())),
    );
    const { files, folders } = content;
    if (Math.max(files.length, folders.length) > MOST_FILES) throw tooManyFiles();
  }
  return content;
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
