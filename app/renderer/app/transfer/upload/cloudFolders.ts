import { resultCodes } from '@protocol';
import type { FileNode } from '@shared/model/fileNode';
import { isOutage, toErrorInfo } from '../tasks';
import type { UploadTask } from './treeTask';
import type { UploadEngine } from './uploadEngine';

/** Milliseconds. By then another machine may have restored it. */
const TAKEN_FOR_GONE = 5000;

/** Destinations that were gone when they were last asked for, by this key. */
const gone = new WeakMap<FileNode, { key: string; at: number; failure: unknown }>();

/** The task has heard that its destination is gone, and can't or mustn't make it again. */
export function noteGone(task: UploadTask, failure: unknown): void {
  // Others may have made it again since the task asked.
  const key = task.getFileNode().getPdirKey();
  gone.set(task.getDestDirNode(), { key, at: performance.now(), failure });
}

/**
 * Throws what others have heard of the folder just now, and since that time. By themselves thousands would
 * take minutes to hear it.
 */
export function checkNotGone(folder: FileNode, since = 0): void {
  const known = gone.get(folder);
  const isNew = known && known.at >= Math.max(since, performance.now() - TAKEN_FOR_GONE);
  if (isNew && known.key === folder.getId()) throw known.failure;
}

export async function createFolder(
  engine: UploadEngine,
  task: UploadTask,
  folder: FileNode,
  isRepair = false,
): Promise<void> {
  const processor = engine.getProcessor(task.getFileNode().getCategory());
  const created = await processor.createDir?.(task, folder, isRepair);
  if (!created?.dir_key) throw new Error('新建文件夹失败');
  folder.setId(created.dir_key);
  // It may have been restored, and have its key again.
  gone.delete(folder);
}

/**
 * Makes the task's destination again, which is gone, with those above it that are gone too. No others: in a
 * group or team the user can't make them all. Where that is refused, `failure` is still what the user has to know.
 */
export async function remakeDestination(
  engine: UploadEngine,
  task: UploadTask,
  failure: unknown,
): Promise<void> {
  const remake = (folder: FileNode) => createFolder(engine, task, folder, true);
  const remakeWithParents = async (folder: FileNode): Promise<void> => {
    try {
      await remake(folder);
    } catch (error) {
      const parent = folder.getParent();
      if (toErrorInfo(error).ret !== resultCodes.folderGone || !parent?.getParent()) throw error;
      await remakeWithParents(parent);
      folder.setPdirKey(parent.getId());
      folder.setPPdirKey(parent.getPdirKey());
      await remake(folder);
    }
  };
  const destDir = task.getDestDirNode();
  await remakeWithParents(destDir).catch((error: unknown) => {
    console.warn(error);
    if (isOutage(error)) throw error;
    noteGone(task, failure);
    throw failure;
  });
  task.getFileNode().placeIn(destDir);
}
