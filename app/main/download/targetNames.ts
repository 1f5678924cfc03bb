import { join } from 'node:path';
import type { TargetFacts } from '@native/sdk/download';
import { localName, placeOf, splitName } from '../files/cloudPath';

const TEMPORARY_ENDINGS = ['.zvdl', '.zvcfg', 'v1.zvcfg'];

export interface NameWish {
  taskId: string;
  folder: string;
  name: string;
  overwrite: boolean;
  /** The task has left nothing behind, in this run or an earlier one. */
  isFirstTry: boolean;
}

export interface Target {
  name: string;
  /** A file that is there makes way. */
  replaces: boolean;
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

  /** Throws a `CloudNameError` for a name that no file can have. A promise only where looking takes its time. */
  choose(
    wish: NameWish,
    lookAt: (name: string) => TargetFacts | Promise<TargetFacts>,
  ): Target | Promise<Target> {
    const search = this.find_(wish);
    const goOn = (facts?: TargetFacts): Target | Promise<Target> => {
      let step = facts ? search.next(facts) : search.next();
      while (!step.done) {
        const found = lookAt(step.value);
        if (found instanceof Promise) return found.then(goOn);
        step = search.next(found);
      }
      return step.value;
    };
    return goOn();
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

  isRunning(folder: string, name: string): boolean {
    return this.isRunning_(this.placeOf_(join(folder, name)));
  }

  /** Asks what lies at a name, until it has one. Others may find theirs meanwhile. */
  private *find_(wish: NameWish): Generator<string, Target, TargetFacts> {
    const { taskId, folder, name, overwrite, isFirstTry } = wish;
    const take = (chosen: string, replaces = false): Target => {
      this.running_.set(taskId, this.placeOf_(join(folder, chosen)));
      return { name: chosen, replaces };
    };
    let free: string | undefined;
    for (const candidate of numberedNames(localName(name))) {
      const { existing, leftovers } = yield candidate;
      const isReplaced = overwrite && existing === 'file';
      if (existing && !isReplaced) continue;
      // Cleaned again, a long name would lose its number.
      const place = this.placeOf_(join(folder, candidate));
      if (this.isRunning_(place)) continue;
      const owner = leftovers?.hasData && this.stopped_.get(place);
      if (owner && owner !== taskId) continue;
      // Half of a small file, as a server that goes away leaves it, only its own task knows again.
      if (leftovers?.isOthers && !owner) continue;
      if (isReplaced || leftovers?.canContinue) return take(candidate, isReplaced);
      // What lies there is another task's, perhaps that of a paused one of an earlier run.
      if (isFirstTry && leftovers) continue;
      if (!free || this.isRunning_(this.placeOf_(join(folder, free)))) free = candidate;
      if (!leftovers?.hasData) return take(free);
    }
    throw new Error('There is always another number');
  }

  private isRunning_(place: string): boolean {
    const running = [...this.running_.values()].flatMap(withTemporaryFiles);
    return withTemporaryFiles(place).some((each) => running.includes(each));
  }

  private placeOf_(path: string): string {
    return placeOf(path, this.platform_);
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
