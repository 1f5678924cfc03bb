import { store } from '@core/store';
import type { FileNode } from '@shared/model/fileNode';
import {
  FileTask,
  type LocalFileNode,
  type NativeOpenOptions,
  type UploadTask,
} from '@transfer/upload';
import { submit } from './submit';

/** The latest upload of each edited file, by its local path. */
const nativeUploadFileTaskMap = new Map<string, Promise<UploadTask[]>>();

/**
 * Puts an edited file in the place of the cloud's, while that is what the editor knows; else beside it.
 * An older version still on its way is given up.
 */
export function uploadBack(
  destDir: FileNode,
  nodes: LocalFileNode[],
  options: NativeOpenOptions,
): Promise<UploadTask[]> {
  const older = nativeUploadFileTaskMap.get(options.key) ?? (options.older ? [options.older] : []);
  const replaceOlder = async () => {
    const unfinished = (await older).filter((task) => task.isExecute());
    for (const task of unfinished) store.dispatchIfLoaded('manager/cancelTask', task);
    await Promise.all(unfinished.map(settled));
    for (const node of nodes) node.setReplaced(options.replaced);
    // One that is no longer in the cloud takes no other's place there.
    const file_exist_option = Boolean(options.replaced.file_id);
    const choices = { bIgnoreConflictCheck: true, file_exist_option };
    const tasks = await submit(destDir, nodes, options.uploadContext, choices);
    for (const task of tasks) if (task instanceof FileTask) task.setFileDelete(!!options.delete);
    return tasks;
  };
  const latest = replaceOlder();
  const queued = latest.catch(() => []);
  nativeUploadFileTaskMap.set(options.key, queued);
  return latest;
}

/** What a cancelled task has asked may still be carried out, and would then come beside the newer version. */
async function settled(task: UploadTask): Promise<void> {
  if (task instanceof FileTask) await task.whenSettled();
}
