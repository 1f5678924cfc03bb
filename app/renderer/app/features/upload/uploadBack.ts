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

/** Puts an edited file in the place of the cloud's. An older version still on its way is given up. */
export function uploadBack(
  destDir: FileNode,
  nodes: LocalFileNode[],
  options: NativeOpenOptions,
): Promise<UploadTask[]> {
  const older = nativeUploadFileTaskMap.get(options.key);
  const replaceOlder = async () => {
    for (const task of (await older) ?? []) {
      if (!task.isDone()) store.dispatchIfLoaded('manager/cancelTask', task);
    }
    const replacing = { bIgnoreConflictCheck: true, file_exist_option: true };
    const tasks = await submit(destDir, nodes, options.uploadContext, replacing);
    for (const task of tasks) if (task instanceof FileTask) task.setFileDelete(!!options.delete);
    return tasks;
  };
  const latest = replaceOlder();
  nativeUploadFileTaskMap.set(options.key, latest);
  return latest;
}
