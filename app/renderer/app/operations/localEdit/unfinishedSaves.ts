import { store } from '@core/store';
import { namespace } from '@shared/base/console';
import { bridge } from '@shared/bridge';
import { FileTask, type UploadTask } from '@transfer/upload';
import { editedCopies, type EditedCopy } from './editedCopies';
import { isSameState, stateOf } from './fileState';
import { LocalEditSession } from './localEditSession';
import { localEditWatcher } from './localEditWatcher';

const logger = namespace('operator');

/** Lists what was saved until now among the uploads, before the window ends. */
export function finishSaves(): Promise<void> {
  return localEditWatcher.finish();
}

/**
 * Uploads the saves that an earlier run of the window didn't, once its transfers are listed again.
 * Copies without such a save rest until their file is opened again.
 */
export async function resumeSaves(): Promise<void> {
  for (const copy of editedCopies.all()) {
    const state = await stateOf(copy.path);
    const upload = copy.saved && uploadOf(copy.saved.snapshot);
    if (state && !isSameState(state, copy.stored)) LocalEditSession.resume(copy, upload);
    else if (!state || copy.space.downloadContext.safebox) await discard(copy);
  }
}

/** What came out of the safebox doesn't stay outside for good. */
async function discard({ path }: EditedCopy): Promise<void> {
  const folder = path.slice(0, path.lastIndexOf('/'));
  if (!folder.startsWith(`${bridge().env.localEditPath}/`)) return;
  editedCopies.forget(path);
  await bridge()
    .fs.deleteFolderRecursive(folder)
    .catch((error: unknown) => logger.log('an edited copy has left no folder', error));
}

function uploadOf(snapshot: string): UploadTask | undefined {
  const { taskRootNode, safeboxTaskNode } = store.state.manager!;
  const tasks = [...taskRootNode.getAllTasks(), ...(safeboxTaskNode?.getSubTasks() ?? [])];
  return tasks.find(
    (task): task is FileTask =>
      task instanceof FileTask && task.getFileNode().getRawPath() === snapshot,
  );
}
