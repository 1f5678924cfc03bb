import { lastWork } from '@core/lastWork';
import { store } from '@core/store';
import { namespace } from '@shared/base/console';
import { pause } from '@shared/base/pause';
import { bridge } from '@shared/bridge';
import { FileTask, uploadEngine, type UploadTask } from '@transfer/upload';
import { findOthers, followOther, offerOthers } from './savedBeside';
import { editedCopies, type EditedCopy } from './editedCopies';
import { isSameState, stateOf, type FileState } from './fileState';
import { LocalEditSession } from './localEditSession';
import { localEditWatcher } from './localEditWatcher';

const DAY = 24 * 60 * 60 * 1000;

const logger = namespace('operator');

/** Each is looked at every few seconds. What an older one still gets goes up at the next start. */
const MOST_WATCHED = 50;
const WATCHED_FOR = 7 * DAY;
/** On a slow service. The list of transfers is still to be stored after it. */
const LONGEST_SAVE = 3000;
/** From the window's start on: its transfers may not load at all. */
const LONGEST_RESUMING = 30_000;

let endResuming = (): void => {};
/**
 * Before that, nobody knows which save of a document is still on its way, and no copy may be new, for
 * all are taken for those of the earlier run.
 */
export const savesResumed = Promise.race([
  new Promise<void>((resolve) => (endResuming = resolve)),
  pause(LONGEST_RESUMING),
]);

export async function resumeSaves(): Promise<void> {
  await resumeCopies().finally(endResuming);
}

/**
 * Uploads the saves that an earlier run of the window didn't, once its transfers are listed again. The
 * documents that were opened last may still be open in their programs: their next saves go up, too.
 */
async function resumeCopies(): Promise<void> {
  await forgetArrived();
  const known = await editedCopies.all();
  const copies = [...known, ...(await findOthers(known))];
  copies.sort((one, other) => other.opened - one.opened);
  for (const [index, copy] of copies.entries()) {
    const state = await stateOf(copy.path);
    // An upload that is done stays listed; what followed from it was said when it was.
    const isSettled = copy.saved && isSameState(copy.saved, copy.stored);
    const upload = copy.saved && !isSettled ? uploadOf(copy.saved.snapshot) : undefined;
    if (copy.saved && !upload) await deleteSnapshot(copy.saved.snapshot);
    if (copy.preparing) await deleteSnapshot(copy.preparing);
    const isSaved = state && isSameState(state, copy.stored);
    if (!state) await editedCopies.forget(copy.path);
    else if (isSaved && isLeftOfSafebox(copy)) await discard(copy);
    else if (!isSaved || (index < MOST_WATCHED && isRecent(copy, state))) {
      LocalEditSession.resume(copy, upload);
    }
  }
  localEditWatcher.onOther = followOther;
  offerOthers(copies);
}

// Saves of the last seconds come among the uploads, which the next start goes on with.
lastWork.add(async () => {
  await Promise.race([localEditWatcher.finish(), pause(LONGEST_SAVE)]);
  await nameUploaded();
});

/** The quit deletes old copies when they take much room, but only what the cloud has. */
async function nameUploaded(): Promise<void> {
  const copies = await editedCopies.all();
  const states = await Promise.all(copies.map(({ path }) => stateOf(path)));
  const isUploaded = ({ stored }: EditedCopy, index: number) =>
    states[index] !== undefined && isSameState(states[index], stored);
  await bridge().fs.setUploadedCopies(copies.filter(isUploaded).map(({ path }) => path));
}

function isRecent({ opened }: EditedCopy, { lastModified }: FileState): boolean {
  return Date.now() - Math.max(opened, lastModified) < WATCHED_FOR;
}

/** What came out of the safebox doesn't stay outside for good. Its editor may still be open for a while. */
function isLeftOfSafebox({ opened, space }: EditedCopy): boolean {
  return Boolean(space.downloadContext.safebox) && Date.now() - opened > DAY;
}

/** The client ended before the save was among the uploads, or its upload was done. */
async function deleteSnapshot(path: string): Promise<void> {
  await uploadEngine.deleteSnapshot(path).catch(() => undefined);
}

/** What its program has saved beside it under another name is the user's. */
async function discard({ path }: EditedCopy): Promise<void> {
  await editedCopies.forget(path);
  await bridge()
    .fs.deleteFile(path)
    .catch((error: unknown) => logger.error('an edited copy stays', error));
}

function uploadOf(snapshot: string): UploadTask | undefined {
  return listedFiles().find((task) => task.getFileNode().getRawPath() === snapshot);
}

/** What ended after the list was stored for the last time comes back as unfinished, without its snapshot. */
async function forgetArrived(): Promise<void> {
  for (const task of listedFiles().filter((each) => each.deletesFile())) {
    const isThere = await stateOf(task.getFileNode().getRawPath()!);
    if (!isThere && !task.isDone()) await store.dispatch('manager/cancelTask', task);
  }
}

function listedFiles(): FileTask[] {
  const { taskRootNode, safeboxTaskNode } = store.state.manager!;
  const tasks = [...taskRootNode.getAllTasks(), ...(safeboxTaskNode?.getSubTasks() ?? [])];
  return tasks.filter((task) => task instanceof FileTask);
}
