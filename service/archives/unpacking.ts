import { rm } from 'node:fs/promises';
import { resultCodes } from '@protocol';
import { checkSpace, mayStillRead, requireFile, requireFolder } from '../commands/access';
import { checkDepth } from '../commands/folders';
import { MOST_COPIED_ITEMS } from '../commands/limits';
import { checkRoom } from '../commands/room';
import type { ServiceCore } from '../part';
import { openParcel } from '../readers/parcel';
import { Refusal } from '../refusal';
import type { RunningTask } from '../tasks';
import { checkDiskRoom } from '../transfer/diskRoom';
import type { Placed } from '../transfer/placedEntries';
import { placeEntries } from '../transfer/placeEntries';
import { blameArchive } from './listings';
import type { UnpackingPlan } from './planUnpacking';

/** An archive may grow to this size, or by this factor; what goes beyond both is made to do harm. */
const HARMLESS_SIZE = 2 * 1024 ** 3;
const HARMLESS_GROWTH = 200;
/** Percent at which all is unpacked, and nothing is in the drive yet. */
const UNPACKED = 60;
const SHORTEST_LIMIT = 5 * 60_000;
/** Bytes in a millisecond, half of what the slowest packing comes to. */
const SLOWEST = 1000;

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
  try {
    // Whoever deletes the archive now may still want what is in it.
    await core.blobs.read(task.input.sha, (path) => unpackAndPlace(core, task, { path, password }));
  } finally {
    await rm(task.folder, { recursive: true, force: true });
  }
}

async function unpackAndPlace(
  core: ServiceCore,
  task: Unpacking,
  archive: { path: string; password?: string },
): Promise<void> {
  const { fileKey, sha, entryKeys } = task.input;
  const file = requireFile(task, 'read', fileKey);
  if (file.sha !== sha) throw new Refusal(resultCodes.fileGone);
  const plan = await core.readers
    .read(task.caller.uin, 'unpackingPlan', archive, task.folder, entryKeys, task.state)
    .catch(blameArchive);
  if (plan === 'locked') throw new Refusal(resultCodes.archivePassword);
  if (plan === 'excessive') throw new Refusal(resultCodes.archiveExcessive);
  const { safe, leavesSomeOut, wanted, needs } = plan;
  if (entryKeys && safe.length === 0 && !leavesSomeOut) throw new Refusal(resultCodes.fileGone);
  checkFits(task, needs, file.size);

  const wish = {
    asker: task.caller.uin,
    signal: task.signal,
    onProgress: (part: number) => (task.progress = part * UNPACKED),
    milliseconds: SHORTEST_LIMIT + (file.size + needs.bytes) / SLOWEST,
  };
  const outcome = await core.readers
    .read(wish, 'unpackedFiles', archive, wanted, task.folder)
    .catch(blameArchive);
  if (outcome === 'locked') throw new Refusal(resultCodes.archivePassword);
  if (outcome === 'diskFull') throw new Refusal(resultCodes.serviceDiskFull);
  const check = () => {
    if (!mayStillRead(task, file)) throw new Refusal(resultCodes.fileGone);
  };
  await placeEntries(core, task, { ...task.input, check }, await openParcel(safe), (part) => {
    task.progress = UNPACKED + part * (100 - UNPACKED);
  });
  if (leavesSomeOut) throw new Refusal(resultCodes.archiveEntriesLeftOut);
}

function checkFits(
  task: Unpacking,
  { bytes, levels, items }: UnpackingPlan['needs'],
  packed: number,
): void {
  const folder = requireFolder(task, 'add', task.input.folderKey);
  checkSpace(task, folder, bytes);
  checkDepth(task, folder, levels);
  if (bytes > Math.max(HARMLESS_SIZE, packed * HARMLESS_GROWTH) || items > MOST_COPIED_ITEMS) {
    throw new Refusal(resultCodes.archiveExcessive);
  }
  checkRoom(task.store, folder, 0, items);
  checkDiskRoom(task.folder, bytes);
}
