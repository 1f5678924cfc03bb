import { createHash } from 'node:crypto';
import { closeSync, fstatSync, lstatSync, readFileSync, rmSync } from 'node:fs';
import { openOwn } from '@base/openChosen';
import type { TargetFacts } from '../sdk/download';
import type { ByteRange } from '../transfer';
import type { LookOrder } from './messages';

/** Files up to this size come in one request and need no state. */
export const SMALL_FILE = 1 << 20;
const LONGEST_STATE = 1 << 20;

interface State {
  sha1: string;
  size: number;
  /** Counts up with every save: the higher one of two readable states holds. */
  generation: number;
  done: ByteRange[];
}

export const dataPath = (target: string) => `${target}.zvdl`;
export const statePaths = (target: string) => [`${target}.zvcfg`, `${target}v1.zvcfg`];

/** Of a download that has saved nothing yet. */
export function emptyState(sha1: string, size: number): string {
  return `${JSON.stringify({ sha1, size, generation: 0, done: [] } satisfies State)}\n`;
}

/** What lies at a target and beside it, for whoever chooses a name for this content. */
export function lookAtTarget({ target, sha1, size }: LookOrder): TargetFacts {
  const existing = kindOf(target);
  const hasData = kindOf(dataPath(target)) !== undefined;
  if (!hasData && !statePaths(target).some(kindOf)) return { existing };
  const isOthers = wouldHarmOthers(target, sha1, size);
  const canContinue = hasPartialFile(target, sha1, size);
  return { existing, leftovers: { hasData, isOthers, canContinue } };
}

/** Links count as files: they are replaced, not what they lead to. */
function kindOf(path: string): 'file' | 'folder' | undefined {
  try {
    return lstatSync(path).isDirectory() ? 'folder' : 'file';
  } catch {
    return undefined;
  }
}

/** Whether a stopped download of this content lies beside the target. */
export function hasPartialFile(target: string, sha1: string, size: number): boolean {
  const state = readState(target);
  return state !== undefined && state.sha1 === sha1 && state.size === size;
}

/** Only a state shows that the files are a download's: anybody's file may bear such a name. */
export function discardPartialFile(target: string): void {
  const [data, states] = [dataPath(target), statePaths(target)];
  const isLarge = states.some(readStateFile);
  if (isLarge || readStateFile(data)) rmSync(data, { force: true });
  if (isLarge) for (const path of states) rmSync(path, { force: true });
}

/**
 * Whether a download of this content would write over a file that no download left behind. A crash
 * leaves a state beside the data or in its place, or a file that was just begun, or the whole of a
 * small content.
 */
export function wouldHarmOthers(target: string, sha1: string, size: number): boolean {
  const states = statePaths(target);
  if (states.some(readStateFile)) return false;
  if (states.some((path) => sizeOf(path) > 0)) return true;
  const found = sizeOf(dataPath(target));
  if (found === 0 || readStateFile(dataPath(target))) return false;
  return found !== size || size > SMALL_FILE || digestOf(dataPath(target)) !== sha1;
}

export function readState(target: string): State | undefined {
  const found = statePaths(target).flatMap((path) => readStateFile(path) ?? []);
  const newest = found.sort((one, other) => other.generation - one.generation).at(0);
  const end = newest?.done.at(-1)?.[1] ?? 0;
  return (readOwn(dataPath(target), (data) => fstatSync(data).size) ?? -1) >= end
    ? newest
    : undefined;
}

function readStateFile(path: string): State | undefined {
  const size = sizeOf(path);
  if (size === 0 || size > LONGEST_STATE) return undefined;
  return readOwn(path, (file) => {
    const state = JSON.parse(readFileSync(file, 'utf8').split('\n')[0]) as State;
    return typeof state.sha1 === 'string' && Array.isArray(state.done) ? state : undefined;
  });
}

/** Nothing for what isn't there; what is no plain file is larger than any. */
function sizeOf(path: string): number {
  try {
    const facts = lstatSync(path, { throwIfNoEntry: false });
    return !facts ? 0 : facts.isFile() ? facts.size : Infinity;
  } catch {
    return 0;
  }
}

function digestOf(path: string): string | undefined {
  return readOwn(path, (file) => createHash('sha1').update(readFileSync(file)).digest('hex'));
}

/** Nothing where that fails, or the file is somebody else's. */
function readOwn<Found>(path: string, read: (file: number) => Found): Found | undefined {
  let file: number | undefined;
  try {
    file = openOwn(path);
    return read(file);
  } catch {
    return undefined;
  } finally {
    if (file !== undefined) closeSync(file);
  }
}
