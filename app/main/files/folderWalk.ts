import { readdirSync, realpathSync, statSync, type Dirent } from 'node:fs';
import { basename, join, normalize, parse, sep } from 'node:path';
import type { FolderPart, LocalFileRecord } from '@bridge';
import { withoutLinks } from '@base/mounts';
import { path2unix } from '@base/text';
import { textPathIn } from '@base/textPath';

const MOST_FILES = 100_000;
const MOST_ENTRIES = 30_000;
/** So many are handed on together. */
const PART_LENGTH = 500;

export interface FolderContent {
  files: LocalFileRecord[];
  /** Relative to the parent of the walked folder, with the platform's separators. */
  folders: string[];
}

const tooManyFiles = () => new Error(`文件夹中包含超过${MOST_FILES}个文件，请分批操作`);
const tooManyEntries = () => new Error(`子文件夹中包含超过${MOST_ENTRIES}个文件，请分批操作`);

/**
 * Everything below a folder, in parts. Links are followed as long as they stay in the folder and
 * don't lead back to where the walk came from. What has vanished meanwhile is left out; what can't be
 * read is named, so that it fails alone, as are the folders that are `away`: whoever looks there stands
 * still. Runs in a thread of its own, which nobody waits for.
 */
export function* walkFolder(root: string, away: string[] = []): Generator<FolderPart> {
  const realRoot = realpathSync(root);
  const queue = [{ path: normalize(root), relativePath: basename(root), chain: [realRoot] }];
  let part = emptyPart();
  let fileCount = 0;
  let disk: number | undefined;

  const inspect = (entry: Dirent<Buffer>, folder: (typeof queue)[0]) => {
    const { chain } = folder;
    const path = textPathIn(folder.path, entry.name);
    const name = basename(path);
    const place = join(chain.at(-1)!, name);
    const relativePath = `${folder.relativePath}/${name}`;
    const isLink = entry.isSymbolicLink();
    // Where a link leads to is known without asking a server, which may be away.
    const target = isLink ? withoutLinks(place) : place;
    if (away.some((server) => isInside(target, server))) {
      part.folders.push(relativePath);
      part.unreadable.push(relativePath);
      return;
    }
    const isAsked = isLink && isInside(target, realRoot);
    const real = isAsked ? attempt(() => realpathSync(path)) : target;
    if (!real) return;
    if (!isInside(real, realRoot)) return void (part.linksOut += 1);
    const facts = attempt(
      () => statSync(path),
      (error) => guessedFacts(entry, error),
    );
    if (facts?.isFile()) {
      fileCount += 1;
      part.files.push(fileRecord(path, facts, relativePath));
    }
    if (!facts?.isDirectory() || chain.includes(real)) return;
    queue.push({ path, relativePath, chain: [...chain, real] });
    part.folders.push(relativePath);
  };

  for (const folder of queue) {
    const entries = attempt(
      () => readdirSync(folder.path, { withFileTypes: true, encoding: 'buffer' }),
      (error) => {
        if (folder.chain.length === 1) throw error;
        if (!isGone(error)) part.unreadable.push(folder.relativePath);
      },
    );
    // Some disks come only when somebody reads.
    disk ??= statSync(root).dev;
    if (!entries) continue;
    if (entries.length >= MOST_ENTRIES) throw tooManyEntries();
    for (const entry of entries) {
      inspect(entry, folder);
      if (Math.max(fileCount, queue.length - 1) > MOST_FILES) throw tooManyFiles();
      if (part.files.length + part.folders.length < PART_LENGTH) continue;
      yield part;
      part = emptyPart();
    }
  }
  // With the folder itself, or its disk, all the rest has vanished: what was read is not the whole.
  if (statSync(root).dev !== disk) throw new Error('文件夹在读取时已被移走');
  yield part;
}

function attempt<Result, Instead = undefined>(
  ask: () => Result,
  failed?: (error: unknown) => Instead,
): Result | Instead | undefined {
  try {
    return ask();
  } catch (error) {
    return failed?.(error);
  }
}

function emptyPart(): FolderPart {
  return { files: [], folders: [], unreadable: [], linksOut: 0 };
}

/** All that its folder tells of an entry that can't be inspected; nothing of one that is gone. */
function guessedFacts(entry: Dirent<Buffer>, error: unknown) {
  if (isGone(error)) return undefined;
  return Object.assign(entry, { size: 0, mtimeMs: 0, mtime: new Date(0) });
}

function isGone(error: unknown): boolean {
  return (error as NodeJS.ErrnoException).code === 'ENOENT';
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

function isInside(path: string, root: string): boolean {
  return path === root || path.startsWith(root.endsWith(sep) ? root : root + sep);
}
