import { hash } from 'node:crypto';
import { closeSync, fstatSync, lstatSync, readFileSync, rmSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { openOwn } from '@base/openChosen';
import type { TargetFacts } from '../api/download';
import type { ByteRange } from '../transfer';
import type { LookOrder } from './messages';

const LONGEST_STATE = 1 << 20;
/** In bytes: the systems' limit, without the longest ending. */
const LONGEST_NAME = 255 - 'v1.zvcfg'.length;

interface State {
  sha1: string;
  size: number;
  /** Counts up with every save: the higher one of two readable states holds. */
  generation: number;
  done: ByteRange[];
}

export const dataPath = (target: string) => `${start(target)}.zvdl`;
export const statePaths = (target: string) => [
  `${start(target)}.zvcfg`,
  `${start(target)}v1.zvcfg`,
];

/** The target itself, or what stands for it where its name leaves no room for an ending. */
function start(target: string): string {
  const name = basename(target);
  if (Buffer.byteLength(name) <= LONGEST_NAME) return target;
  return join(dirname(target), hash('sha1', name));
}

/** What lies at a target and beside it, for whoever chooses a name for this content. */
export function lookAtTarget(order: LookOrder): TargetFacts {
  const { target } = order;
  const existing = kindOf(target);
  if (![dataPath(target), ...statePaths(target)].some(kindOf)) return { existing };
  return { existing, leftovers: readState(order) ? 'same' : 'other' };
}

/** Links count as files: they are replaced, not what they lead to. */
function kindOf(path: string): 'file' | 'folder' | undefined {
  try {
    return lstatSync(path).isDirectory() ? 'folder' : 'file';
  } catch {
    return undefined;
  }
}

/** The download's own, and nobody else's: its name was chosen so. */
export function discardPartialFile(target: string): void {
  for (const path of [dataPath(target), ...statePaths(target)]) rmSync(path, { force: true });
}

/** From where a download of this very content goes on. */
export function readState({ target, sha1, size }: LookOrder): State | undefined {
  const found = statePaths(target).flatMap((path) => readStateFile(path) ?? []);
  const newest = found.sort((one, other) => other.generation - one.generation).at(0);
  if (newest?.sha1 !== sha1 || newest.size !== size) return undefined;
  const end = newest.done.at(-1)?.[1] ?? 0;
  const length = readOwn(dataPath(target), (data) => fstatSync(data).size) ?? -1;
  return length >= end ? newest : undefined;
}

function readStateFile(path: string): State | undefined {
  return readOwn(path, (file) => {
    if (fstatSync(file).size > LONGEST_STATE) return undefined;
    const state = JSON.parse(readFileSync(file, 'utf8').split('\n')[0]) as State;
    return typeof state.sha1 === 'string' && Array.isArray(state.done) ? state : undefined;
  });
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
