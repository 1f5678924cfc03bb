import { rm, statfs } from 'node:fs/promises';
import { resultCodes } from '@protocol';
import { checkSpace, requireFile, requireFolder } from '../commands/access';
import { checkDepth } from '../commands/folders';
import { MOST_COPIED_ITEMS } from '../commands/limits';
import { checkRoom } from '../commands/room';
import type { ServiceCore } from '../part';
import { Refusal } from '../refusal';
import type { RunningTask } from '../tasks';
import { chooseEntries, foldersOf, type ChosenEntry } from './chooseEntries';
import { blameArchive, entriesOf } from './listings';
import { isPlaced, placeEntries, type Placed } from './placeEntries';

const GIGABYTE = 1024 ** 3;
/** An archive may grow to this size, or by this factor; what goes beyond both is made to do harm. */
const HARMLESS_SIZE = 2 * GIGABYTE;
const HARMLESS_GROWTH = 200;
/** The service itself must be able to go on writing. */
const DISK_RESERVE = GIGABYTE / 4;
/** Percent at which all is unpacked, and nothing is in the drive yet. */
const UNPACKED = 60;

export interface UnpackOrder {
  fileKey: string;
  /** The content that is meant: the file may get another meanwhile. */
  sha: string;
  folderKey: string;
  /** Without them, everything. */
  entryKeys?: string[];
  batch: string;
}

export type Unpacking = RunningTask<UnpackOrder, Placed>;

/** Nothing comes into the drive before all that was chosen has proved whole. */
export async function unpack(core: ServiceCore, task: Unpacking, password?: string): Promise<void> {
  const { fileKey, sha, entryKeys } = task.input;
  const file = requireFile(task, 'read', fileKey);
  if (file.sha !== sha) throw new Refusal(resultCodes.fileGone);
  const entries = await entriesOf(core, file, { password });
  const chosen = chooseEntries(entries, entryKeys);
  if (entryKeys && chosen.length === 0) throw new Refusal(resultCodes.fileGone);
  const safe = chosen.filter(({ kind }) => kind !== 'unsafe');
  const missing = safe.filter((_, index) => !isPlaced(task.state, index));
  await checkFits(task, missing, file.size);

  const wanted = new Set(missing.filter(({ kind }) => kind === 'file').map(({ number }) => number));
  const onProgress = (part: number) => (task.progress = part * UNPACKED);
  const archive = { path: core.blobs.path(sha), password };
  try {
    const outcome = await core.readers
      .follow(
        { signal: task.signal, onProgress },
        'unpackedFiles',
        archive,
        entries,
        wanted,
        task.folder,
      )
      .catch(blameArchive);
    if (outcome === 'locked') throw new Refusal(resultCodes.archivePassword);
    if (outcome === 'diskFull') throw new Refusal(resultCodes.noSpaceLeft);
    await placeEntries(core, task, safe, (part) => {
      task.progress = UNPACKED + part * (100 - UNPACKED);
    });
  } finally {
    await rm(task.folder, { recursive: true, force: true });
  }
  if (safe.length < chosen.length) throw new Refusal(resultCodes.archiveEntriesLeftOut);
}

async function checkFits(task: Unpacking, entries: ChosenEntry[], packed: number): Promise<void> {
  const folder = requireFolder(task, 'add', task.input.folderKey);
  const bytes = entries.reduce((sum, { size }) => sum + size, 0);
  const levels = entries.reduce((most, entry) => Math.max(most, foldersOf(entry).length), 0);
  checkSpace(task, folder, bytes);
  checkDepth(task, folder, levels);
  const items = countItems(entries);
  if (bytes > Math.max(HARMLESS_SIZE, packed * HARMLESS_GROWTH) || items > MOST_COPIED_ITEMS) {
    throw new Refusal(resultCodes.archiveExcessive);
  }
  checkRoom(task.store, folder, 0, items);
  const { bavail, bsize } = await statfs(task.folder);
  if (bytes > bavail * bsize - DISK_RESERVE) throw new Refusal(resultCodes.noSpaceLeft);
}

/** With the folders that only paths tell of. It stops counting at too many. */
function countItems(entries: ChosenEntry[]): number {
  const paths = new Set<string>();
  for (const { names } of entries) {
    for (let end = names.length; end > 0 && paths.size <= MOST_COPIED_ITEMS; end--) {
      const path = names.slice(0, end).join('/');
      if (paths.has(path)) break;
      paths.add(path);
    }
  }
  return paths.size;
}
