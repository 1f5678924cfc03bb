import { lstatSync } from 'node:fs';
import { join } from 'node:path';
import { localName, splitName } from '../files/cloudPath';

const TEMPORARY_ENDINGS = ['.zvdl', '.zvcfg', 'v1.zvcfg'];

export interface NameWish {
  taskId: string;
  folder: string;
  name: string;
  overwrite: boolean;
  /** The task has left nothing behind, in this run or an earlier one. */
  isFirstTry: boolean;
  /** Whether data of the same content lies under this name, from which the download can go on. */
  canContinue(name: string): boolean;
  /** The user's own files may bear the temporary endings too. */
  wouldHarmOthers(name: string): boolean;
}

/**
 * Settles under which name a download is kept: no two of them get the same, and one that was stopped
 * finds its own again.
 */
export class TargetNames {
  private readonly running_ = new Map<string, string>();
  /** Data of stopped downloads, by place; a later download of another task leaves it alone. */
  private readonly stopped_ = new Map<string, string>();

  constructor(private readonly platform_: NodeJS.Platform) {}

  /** Throws a `CloudNameError` for a name that no file can have. */
  choose(wish: NameWish): string {
    const { folder, taskId } = wish;
    const name = this.find_(wish);
    this.running_.set(taskId, this.placeOf_(join(folder, name)));
    return name;
  }

  /** A task that comes back finds its data; without it, whoever wants the same content does. */
  release(taskId: string, comesBack: boolean): void {
    const place = this.running_.get(taskId);
    if (!place) return;
    this.running_.delete(taskId);
    if (comesBack) this.stopped_.set(place, taskId);
    else this.stopped_.delete(place);
  }

  /** The task won't come back. False when the name is another task's by now. */
  giveUp(taskId: string, folder: string, name: string): boolean {
    const place = this.placeOf_(join(folder, name));
    const isOwn = (this.stopped_.get(place) ?? taskId) === taskId;
    if (isOwn) this.stopped_.delete(place);
    return isOwn && ![...this.running_.values()].includes(place);
  }

  private find_(wish: NameWish): string {
    const { taskId, folder, name, overwrite, isFirstTry, canContinue, wouldHarmOthers } = wish;
    const running = new Set([...this.running_.values()].flatMap(withTemporaryFiles));
    let free: string | undefined;
    for (const candidate of numberedNames(localName(name))) {
      // Cleaned again, a long name would lose its number.
      const path = join(folder, candidate);
      const place = this.placeOf_(path);
      const existing = kindOf(path);
      const isReplaced = overwrite && existing === 'file';
      if (existing && !isReplaced) continue;
      if (withTemporaryFiles(place).some((each) => running.has(each))) continue;
      const data = kindOf(`${path}.zvdl`);
      const owner = data && this.stopped_.get(place);
      if (owner && owner !== taskId) continue;
      if (wouldHarmOthers(candidate)) continue;
      if (isReplaced || (data && canContinue(candidate))) return candidate;
      // What lies there is another task's, perhaps that of a paused one of an earlier run.
      if (isFirstTry && TEMPORARY_ENDINGS.some((ending) => kindOf(path + ending))) continue;
      free ??= candidate;
      if (!data) return free;
    }
    throw new Error('There is always another number');
  }

  /** Other systems keep names that differ only in letter case in one place. */
  private placeOf_(path: string): string {
    return this.platform_ === 'linux' ? path : path.toLowerCase();
  }
}

/** "a.txt", "a(1).txt", "a(2).txt" and so on. */
export function* numberedNames(name: string): Generator<string> {
  yield name;
  const { base, extension } = splitName(name);
  for (let number = 1; ; number += 1) yield `${base}(${number})${extension}`;
}

function withTemporaryFiles(path: string): string[] {
  return [path, ...TEMPORARY_ENDINGS.map((ending) => path + ending)];
}

/** Links count as files: they are replaced, not what they lead to. */
function kindOf(path: string): 'file' | 'folder' | undefined {
  try {
    return lstatSync(path).isDirectory() ? 'folder' : 'file';
  } catch {
    return undefined;
  }
}
