/*
 * Hands nodes to the uploader under a space's category and lists the resulting tasks in the
 * manager's store. The uploader answers in two shapes, an array of tasks or one group task with
 * subtasks, and each is listed by its own mutation. Callers get a plain array either way, empty
 * when nothing was queued.
 */
import { store } from '@core/store';
import { namespace } from '@shared/base/console';
import type { FileNode } from '@shared/model/fileNode';
import type { Space } from '@shared/spaces';
import {
  zvUploader,
  type LocalFileNode,
  type SubmitOptions,
  type UploadTask,
} from '@transfer/upload';

const logger = namespace('manager');

/** Queues the nodes for a folder of a space and lists them. No tasks when the user stops it. */
export async function submit(
  destDir: FileNode,
  nodes: LocalFileNode[],
  { category, extraInfo }: Space['uploadContext'],
  { wish, ...options }: SubmitOptions & { wish?: string } = {},
): Promise<UploadTask[]> {
  if (nodes.length === 0) return [];
  for (const node of nodes) node.setCategory(category);
  const belongInfo = category === 'safebox' ? ({ name: 'safebox' } as const) : undefined;
  const submitted = await zvUploader.submitUpload(destDir, nodes, {
    ...options,
    belongInfo,
    extraInfo: { ...extraInfo, wish },
  });
  if (!Array.isArray(submitted)) {
    const tasks = [...submitted.getSubTasks()] as UploadTask[];
    if (tasks.length > 0) store.commitIfLoaded('manager/getSafeboxTask', submitted);
    return tasks;
  }
  // Done before the tasks are listed, so the manager receives them with their batch already set.
  if (category === 'sharedir') markAsGroupBatch(submitted, nodes.length);
  logger.log('submitted', submitted.length, 'to', category);
  store.commitIfLoaded('manager/addTasks', submitted);
  return submitted;
}

/** The group's members see who added what in one go. */
function markAsGroupBatch(tasks: UploadTask[], batchTotal: number): void {
  const { nick_name, uin } = store.state.userInfo;
  const uploader = { nickName: nick_name ?? undefined, uploadUin: uin ?? undefined };
  const batchId = String(Date.now());
  tasks.forEach((task, batchIndex) => {
    // The old extra info is spread first, so the owner and the wish set by `submit` are kept.
    task.setExtraInfo({ ...task.getExtraInfo(), ...uploader });
    task.setBatchInfo({ batchId, batchTotal, batchIndex });
  });
}
