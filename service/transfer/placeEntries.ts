import { join } from 'node:path';
import { requireFolder } from '../commands/access';
import { checkDepth } from '../commands/folders';
import { checkRoom } from '../commands/room';
import type { ServiceCore } from '../part';
import type { Folder } from '../store/folders';
import type { RunningTask } from '../tasks';
import { foldersOf, isPlaced, topFolderOf, type Placed, type PlacedEntry } from './placedEntries';

/** Files of one round share their commits. */
const FILES_OF_ROUND = 32;

export interface Target {
  folderKey: string;
  /** Files of one batch are one entry of the activity. */
  batch: string;
  /** Refuses to go on. It is asked again whenever something is placed. */
  check?: () => void;
}

type Placing = RunningTask<unknown, Placed>;

/**
 * Takes files of the task's folder into the drive, each once in spite of restarts. What lies in one
 * folder of the top follows each other in `entries`.
 */
export async function placeEntries(
  { intake }: ServiceCore,
  task: Placing,
  { folderKey, batch, check }: Target,
  entries: PlacedEntry[],
  onProgress: (part: number) => void = () => {},
): Promise<void> {
  const take = async (index: number, folder: Folder) => {
    const { kind, number, names } = entries[index];
    if (kind !== 'file' || isPlaced(task.state, index)) return;
    await intake.take(task, {
      path: join(task.folder, String(number)),
      folderKey: folder.key,
      name: names.at(-1)!,
      batch,
      alongside({ key: latest }) {
        check?.();
        task.note({ ...task.state!, latest, ahead: [...task.state!.ahead, index] });
      },
    });
  };
  for (let start = task.state?.count ?? 0; start < entries.length;) {
    task.signal.throwIfAborted();
    const round = roundAt(entries, start);
    const folders = await task.store.commits.run(() => {
      check?.();
      const ahead = task.state?.ahead.filter((index) => index >= start) ?? [];
      task.note({ ...task.state, count: start, ahead });
      return round.map((entry) => folderFor(task, folderKey, entry));
    });
    const results = await Promise.allSettled(folders.map((folder, at) => take(start + at, folder)));
    for (const result of results) if (result.status === 'rejected') throw result.reason;
    start += round.length;
    onProgress(start / entries.length);
  }
}

/** A round stays within one folder of the top. */
function roundAt(entries: PlacedEntry[], start: number): PlacedEntry[] {
  const top = topFolderOf(entries[start]);
  return entries.slice(start, start + FILES_OF_ROUND).filter((entry) => topFolderOf(entry) === top);
}

function folderFor(task: Placing, folderKey: string, entry: PlacedEntry): Folder {
  const target = requireFolder(task, 'add', folderKey);
  const [top, ...below] = foldersOf(entry);
  if (top === undefined) return target;
  return below.reduce(
    (parent, name) => task.store.folders.inFolder(parent.id, name) ?? addFolder(task, parent, name),
    topFolder(task, target, top),
  );
}

function topFolder(task: Placing, target: Folder, name: string): Folder {
  const placed = task.state!;
  if (placed.top?.name === name) return requireFolder(task, 'add', placed.top.key);
  const folder = addFolder(task, target, task.store.folders.freeName(target.id, name));
  task.rights.record(task.caller, { action: 'made', item: folder });
  task.note({ ...placed, top: { name, key: folder.key } });
  return folder;
}

function addFolder(task: Placing, parent: Folder, name: string): Folder {
  checkDepth(task, parent, 1);
  checkRoom(task.store, parent, 1);
  return task.store.folders.add(parent, name, task.caller.uin);
}
