import {
  resultCodes,
  type DirItem,
  type DirResult,
  type FileItem,
  type FileResult,
} from '@protocol';
import { Refusal } from '../refusal';
import type { Item, Need } from '../rights';
import type { Steps } from '../store/commits';
import type { DriveFile } from '../store/files';
import type { Folder } from '../store/folders';
import { requireFile, requireFolder } from './access';
import type { Actor } from './command';

export interface ItemBatch {
  dir_list?: DirItem[];
  file_list?: FileItem[];
  /** What a client does in several requests is one deed. */
  batch_id?: string;
}

export interface ItemResult {
  retcode: number;
  retmsg: string;
}

/** With the item that was brought somewhere by it: a copy, or what was restored or went to another space. */
export interface KeptResult extends ItemResult {
  brought?: Pick<Item, 'key' | 'space'>;
  /** The key of what that is a copy of. */
  source?: string;
}

const done: ItemResult = { retcode: resultCodes.done, retmsg: '' };

/**
 * What became of a command's items, one after the other. Where a crash has broken it off, its
 * repetition is given the results so far, and does what has none.
 */
export class Results {
  private place = -1;

  /** `kept`: so many of them needn't be taken again. */
  constructor(
    private readonly results: (KeptResult | undefined)[],
    private kept = results.length,
  ) {}

  /** Goes on to the next item, and answers its result if it has one already. */
  next(): ItemResult | undefined {
    this.place += 1;
    return this.results[this.place];
  }

  /** For the commit in which the item has got its result, whatever else follows. */
  note(result: KeptResult = done): void {
    this.results[this.place] = { ...this.results[this.place], ...result };
  }

  noteBrought({ key, space }: Pick<Item, 'key' | 'space'>, source?: string): void {
    this.note({ ...done, brought: { key, space }, source });
  }

  takeNew(): KeptResult[] {
    const start = this.kept;
    while (this.results[this.kept]) this.kept += 1;
    return this.results.slice(start, this.kept) as KeptResult[];
  }
}

export interface ItemResults {
  dir_list: DirResult[];
  file_list: FileResult[];
}

/**
 * Does the same to every item and answers one result for each, in the order sent. An item that is
 * refused, or is no longer there, leaves the others to be done. One that is named again is done once.
 */
export function* changeItems(
  actor: Actor,
  need: Need,
  batch: ItemBatch,
  changeFolder: (folder: Folder, sent: DirItem) => Steps | void,
  changeFile: (file: DriveFile, sent: FileItem) => Steps | void,
  ends: 'at once' | 'by its steps' = 'at once',
): Steps<ItemResults> {
  const known = new Map<string, ItemResult>();
  function* once(item: string, change: () => Steps | void): Steps<ItemResult> {
    const result = known.get(item) ?? (yield* resultOf(actor, change, ends));
    known.set(item, result);
    return result;
  }
  const results: ItemResults = { dir_list: [], file_list: [] };
  for (const sent of batch.dir_list ?? []) {
    const { dir_key, dir_name } = sent;
    const change = () => changeFolder(requireFolder(actor, need, dir_key), sent);
    results.dir_list.push({ dir_key, dir_name, ...(yield* once(`folder ${dir_key}`, change)) });
  }
  for (const sent of batch.file_list ?? []) {
    const { file_id, filename } = sent;
    const change = () => changeFile(requireFile(actor, need, file_id), sent);
    results.file_list.push({ file_id, filename, ...(yield* once(`file ${file_id}`, change)) });
  }
  return results;
}

/**
 * The outcome of one item's change; a refused one takes back what it did, and only that. Steps that
 * it answers are run too; where they refuse, they clean up after themselves. A change that is done
 * only by these steps notes itself when it is.
 */
export function* resultOf(
  { store, results }: Actor,
  change: () => Steps | void,
  ends: 'at once' | 'by its steps' = 'at once',
): Steps<ItemResult> {
  const earlier = results?.next();
  if (earlier) return earlier;
  let result = done;
  try {
    const steps = store.transaction(change);
    if (ends === 'at once') results?.note();
    if (steps) yield* steps;
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    result = { retcode: error.code, retmsg: error.message };
  }
  results?.note(result);
  yield;
  return result;
}
