import { resultCodes } from '@protocol';
import { requireFolder } from '../commands/access';
import { Results, type ItemBatch, type ItemResult } from '../commands/changes';
import type { Actor } from '../commands/command';
import { checkCopyFits, copyItems, sizeOfCopy, type CopySize } from '../commands/copyItems';
import { copyNote } from '../notes/noteCommands';
import type { ServiceCore } from '../part';
import { Refusal } from '../refusal';
import type { Caller, Item } from '../rights';
import type { Store } from '../store';
import type { Steps } from '../store/commits';
import type { Folder } from '../store/folders';
import type { Share } from '../store/shares';
import type { RunningTask, TaskQueue } from '../tasks';
import { sharedItems } from './sharedItems';
import { countUse, type ShareGate } from './shareGate';

const DAY = 24 * 60 * 60 * 1000;
export const SAVED = 100;

interface SaveOrder {
  share: number;
  /** Keys of the link's items when the saving began. */
  folders: string[];
  files: string[];
  hasNotes?: boolean;
  target: string;
  /** Of the items when the saving began; those begun by earlier versions lack it. */
  size?: CopySize;
}

interface Saved {
  /** So many of the items are done with, folders before files. */
  done: number;
  /** The id of the last one that was copied. Notes follow the items, in the order of their ids. */
  note?: number;
  /** The key of the latest copy in the target; for a link of notes alone, of the first note's. */
  copy?: string;
  /** Somebody has been told that all has come. */
  isHeard?: true;
  /** The first refusal among them, which the user is told at the end. */
  hindrance?: Partial<ItemResult>;
}

/** Copies all that a link holds into a guest's folder, as a long task. */
export class Saving {
  private readonly tasks: TaskQueue<SaveOrder, Saved>;

  constructor({ tasks }: ServiceCore, gate: ShareGate) {
    this.tasks = tasks.define<SaveOrder, Saved>('save-share', {
      parallel: 3,
      keptFor: DAY,
      run: (task) => save(task, gate),
    });
  }

  /**
   * Refuses what doesn't fit, and answers the task's key. Who asks again for what is just being saved into
   * that folder gets no second copy, nor who has lost their client before they heard that it had come.
   */
  *start(guest: Actor, share: Share, targetKey: string | undefined): Steps<string> {
    const target = requireFolder(guest, 'add', targetKey);
    const items = sharedItems(guest, share);
    const contents = {
      folders: items.folders.map(({ key }) => key),
      files: items.files.map(({ key }) => key),
    };
    const size = yield* sizeOfCopy(guest, batchOf(contents, 0));
    const hasNotes = guest.store.notes.ofShare(share.id).length > 0;
    const order = { share: share.id, ...contents, hasNotes, target: target.key, size };
    const same = this.findSame(guest, order, target);
    if (same) return String(same.id);
    checkCopyFits(guest, target, size);
    countUse(guest, share, 'saves');
    return String(this.tasks.start(guest.caller, order));
  }

  private findSame({ caller, store }: Actor, order: SaveOrder, target: Folder) {
    const { folders, files, notes } = store;
    return this.tasks.list(caller).find(({ status, input, state }) => {
      if (input.share !== order.share || input.target !== order.target) return false;
      if (status !== 'done' || !state?.copy || state.isHeard) return status === 'open';
      // What has been moved or deleted since was seen, and what has grown since is not there yet.
      const place = folders.byKey(state.copy)?.parent ?? files.byKey(state.copy)?.folder;
      const isThere =
        place === target.id || notes.byKey(caller.uin, state.copy)?.clear_time === null;
      return isThere && JSON.stringify(input) === JSON.stringify(order);
    });
  }

  /** In percent. Refuses when the task has failed or is gone. */
  async progress(caller: Caller, key: string | undefined): Promise<number> {
    const task = await this.tasks.findSoon(caller, Number(key));
    if (!task) throw new Refusal(resultCodes.shareSaveGone);
    if (task.status === 'failed') throw Refusal.again(task);
    if (task.status === 'done') {
      if (task.state) this.tasks.setState(task.id, { ...task.state, isHeard: true });
      return SAVED;
    }
    const total = keysOf(task.input).length + Number(task.input.hasNotes ?? false);
    return Math.min(SAVED - 1, Math.floor((SAVED * (task.state?.done ?? 0)) / total));
  }
}

async function save(task: RunningTask<SaveOrder, Saved>, gate: ShareGate): Promise<void> {
  const { store, caller, input, signal } = task;
  const keys = keysOf(input);
  const toCome = keys.slice(task.state?.done);
  const results = new Results([]);
  const findHindrance = () => {
    const found = results.takeNew();
    const items = toCome.splice(0, found.length);
    // What was deleted meanwhile is no more part of the link than what went before.
    const isHindered = ({ retcode }: ItemResult, place: number) =>
      retcode && !isDeleted(store, items[place]);
    return task.state?.hindrance ?? found.find(isHindered);
  };
  const copied = (source: Item, copy: Item) => {
    const done = keys.indexOf(source.key) + 1;
    task.note({ done, copy: copy.key, hindrance: findHindrance() });
    if (source.key === input.files[0]) store.shares.setCopy(input.share, caller.uin, copy.key);
  };
  const batch = batchOf(input, task.state?.done ?? 0);
  const copying = copyItems({ ...task, results }, batch, input.target, 'saved', copied);
  const { dir_list, file_list } = await store.commits.inSlices(until(signal, copying));
  const refused = [...dir_list, ...file_list].filter(({ retcode }) => retcode);
  const isSaved = input.hasNotes || refused.length < keys.length;
  const hindrance = isSaved ? findHindrance() : refused[0];
  if (input.hasNotes) {
    await store.commits.inSlices(until(signal, saveNotes(task, gate, hindrance)));
  }
  if (!hindrance) return;
  const { retcode, retmsg = '' } = endOf(caller.proof.shareKey, gate) ?? hindrance;
  throw Refusal.again({ retcode, retmsg: isSaved ? `部分文件转存失败:${retmsg}` : retmsg });
}

/** To its guests, the items of a link that has ended are as good as deleted. */
function endOf(shareKey: string | undefined, gate: ShareGate): Partial<ItemResult> | undefined {
  try {
    gate.find(shareKey);
  } catch (error) {
    if (error instanceof Refusal) return { retcode: error.code, retmsg: error.message };
    throw error;
  }
}

function isDeleted({ folders, files }: Store, key: string): boolean {
  const place = files.byKey(key)?.folder;
  const folder = place ? folders.byId(place) : folders.byKey(key);
  return !folder || folders.path(folder)[0].recycled !== null;
}

/** One after the other, as each may be long. */
function* saveNotes(
  task: RunningTask<SaveOrder, Saved>,
  gate: ShareGate,
  hindrance: Saved['hindrance'],
): Steps {
  const { notes } = task.store;
  const ids = notes.ofShare(task.input.share);
  const last = task.state?.note ?? 0;
  if (ids.length === 0 && last === 0) throw new Refusal(resultCodes.shareGone);
  for (const id of ids.filter((each) => each > last)) {
    gate.checkStillIn(task.caller);
    const note = notes.byId(id);
    if (note?.clear_time !== null) continue;
    const { key } = copyNote(task, note);
    const { copy = key } = task.state ?? {};
    task.note({ copy, done: keysOf(task.input).length, note: id, hindrance });
    yield;
  }
}

function keysOf({ folders, files }: SaveOrder): string[] {
  return [...folders, ...files];
}

function batchOf(
  { folders, files }: Pick<SaveOrder, 'folders' | 'files'>,
  done: number,
): ItemBatch {
  return {
    dir_list: folders.slice(done).map((dir_key) => ({ dir_key })),
    file_list: files.slice(Math.max(0, done - folders.length)).map((file_id) => ({ file_id })),
  };
}

function* until<Result>(signal: AbortSignal, steps: Steps<Result>): Steps<Result> {
  for (let step = steps.next(); ; step = steps.next()) {
    if (step.done) return step.value;
    yield;
    signal.throwIfAborted();
  }
}
