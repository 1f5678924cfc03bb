import type { Dirent } from 'node:fs';
import { mkdir, readdir, stat } from 'node:fs/promises';
import { basename, dirname, resolve } from 'node:path';
import { within } from '@base/functions';
import { callFor, serverAnswers, ServerAwayError } from '@base/mounts';
import { sizeText } from '@base/sizeText';
import { textPathIn } from '@base/textPath';

/** Milliseconds for the server that a link leads to: the other entries wait to be shown. */
const PATIENCE = 1000;
const DOT = 0x2e;

export interface Place {
  name: string;
  path: string;
}

export interface FolderListing {
  path: string;
  /** From the root to the folder itself. */
  parents: Place[];
  entries: { name: string; path: string; isFolder: boolean; size: string }[];
  /** Why it has no entries, or no new folder. */
  problem?: string;
}

/**
 * What an open dialog shows of a folder: folders first, hidden entries left out. In place of one that isn't
 * there, such as the folder for downloads before the first, the nearest above it is shown.
 */
export async function listFolder(folder: string, withFiles: boolean): Promise<FolderListing> {
  const path = resolve(folder);
  const parents = parentsOf(path);
  // Made here: it takes so long that every start would notice.
  const order = new Intl.Collator('zh-CN', { numeric: true });
  try {
    const all = await callFor(path, () =>
      readdir(path, { withFileTypes: true, encoding: 'buffer' }),
    );
    const found = all.filter(
      // Only a file's size and a link's target need a look at the disk.
      (entry) => entry.name[0] !== DOT && (withFiles || !entry.isFile()),
    );
    const entries = await Promise.all(found.map((entry) => inspect(path, entry)));
    return {
      path,
      parents,
      entries: entries
        .filter((entry) => entry !== undefined)
        .filter((entry) => entry.isFolder || withFiles)
        .sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || order.compare(a.name, b.name)),
    };
  } catch (error) {
    const isMissing = (error as NodeJS.ErrnoException).code === 'ENOENT';
    if (isMissing && parents.length > 1) return listFolder(dirname(path), withFiles);
    const problem = error instanceof ServerAwayError ? error.message : '无法打开此文件夹';
    return { path, parents, entries: [], problem };
  }
}

/** The same of a folder that it makes first, or of the one above it where that fails. */
export async function listNewFolder(path: string): Promise<FolderListing> {
  const isThere = await callFor(path, () => mkdir(path)).then(
    () => true,
    ({ code }: NodeJS.ErrnoException) => code === 'EEXIST',
  );
  const listing = isThere && (await listFolder(path, false));
  // A file may have that name.
  if (listing && !listing.problem) return listing;
  return { problem: '无法在这里新建文件夹', ...(await listFolder(dirname(path), false)) };
}

async function inspect(
  folder: string,
  entry: Dirent<Buffer>,
): Promise<FolderListing['entries'][0] | undefined> {
  const path = textPathIn(folder, entry.name);
  const name = basename(path);
  const asFolder = { name, path, isFolder: true, size: '' };
  if (entry.isDirectory()) return asFolder;
  // Whoever opens it learns that nobody answers.
  if (entry.isSymbolicLink() && !(await leadsOn(path))) return asFolder;
  try {
    const facts = await callFor(path, () => stat(path));
    if (!facts.isDirectory() && !facts.isFile()) return undefined;
    const isFolder = facts.isDirectory();
    return { name, path, isFolder, size: isFolder ? '' : sizeText(facts.size, 1) };
  } catch (error) {
    if (error instanceof ServerAwayError) throw error;
    return undefined;
  }
}

function leadsOn(link: string): Promise<boolean> {
  return within(Promise.resolve(serverAnswers(link) ?? true), PATIENCE, () => false);
}

function parentsOf(path: string): Place[] {
  const parent = dirname(path);
  const place = { name: basename(path) || path, path };
  return parent === path ? [place] : [...parentsOf(parent), place];
}
