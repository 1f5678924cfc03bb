import { exec } from 'node:child_process';
import { readdir, realpath, stat } from 'node:fs/promises';
import { dirname, join, normalize, parse, relative, sep } from 'node:path';
import type { LocalFileRecord } from '../../bridge';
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
 * Everything below a folder. Links are followed as long as they stay in the folder and lead to
 * nothing that was already walked; a folder that can't be read fails the walk.
 */
export async function walkFolder(root: string): Promise<FolderContent> {
  const base = dirname(normalize(root));
  const realRoot = await realpath(root);
  const walked = new Set([realRoot]);
  const content: FolderContent = { files: [], folders: [] };
  const queue = [normalize(root)];

  const isWalkable = async (path: string): Promise<boolean> => {
    const real = await realpath(path).catch(() => undefined);
    if (!real || !isInside(real, realRoot)) return false;
    const isNew = !walked.has(real);
    walked.add(real);
    return isNew;
  };

  const inspect = async (path: string, isLink: boolean) => {
    if (isLink && !(await isWalkable(path))) return;
    const facts = await stat(path);
    if (facts.isDirectory()) {
      if (!isLink) walked.add(await realpath(path));
      queue.push(path);
      content.folders.push(relative(base, path));
    }
    if (facts.isFile()) content.files.push(fileRecord(path, facts, relative(base, path)));
  };

  for (let next = queue.shift(); next; next = queue.shift()) {
    const folder = next;
    const entries = await readdir(folder, { withFileTypes: true });
    if (entries.length >= MOST_ENTRIES) throw tooManyEntries();
    await Promise.all(
      entries.map((entry) => inspect(join(folder, entry.name), entry.isSymbolicLink())),
    );
    if (content.files.length > MOST_FILES) throw tooManyFiles();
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

/** Counts a tree's files with the system's own tools, much faster than a walk. */
export function countFiles(
  folder: string,
  platform: NodeJS.Platform = process.platform,
): Promise<number> {
  const command = platform === 'win32' ? 'dir /a:-d /s /b | find /c ":"' : 'find . -type f | wc -l';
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
