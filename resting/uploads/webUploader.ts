/*
 * Gives a page one object for uploading, and turns chosen nodes into queued tasks. `config` has to
 * run before `submitUpload`, since it makes the queue. Each submission makes its tasks, places
 * them in the queue or in a named group, and then starts the queue. Groups are shared between
 * submissions through `belongTasks`, until they stop.
 */
import { FileNode } from '@shared/model/fileNode';
import { support } from './support';
import { DirTask } from './dirTask';
import { filePicker } from './picker';
import { set, type GivenSettings } from './settings';
import { addProcessor } from './uploadConfig';
import type { UploadFileNode } from './uploadFileNode';
import { uploadStats } from './uploadStats';
import { UploadTaskQueue } from './uploadTaskQueue';
import { WebBelongTask } from './webBelongTask';
import { WebFileTask } from './webFileTask';

type Destination = FileNode | { dir_key: string; pdir_key?: string; dir_name?: string };

/** What a page talks to: `config` first, then a processor for each category, then the uploads. */
export const webUploader = {
  belongTasks: new Map<string, WebBelongTask>(),
  taskQueue: undefined as UploadTaskQueue | undefined,

  config(settings?: GivenSettings): void {
    set(settings);
    webUploader.taskQueue = new UploadTaskQueue();
    filePicker.dndInit();
  },

  addProcessor,
  uploadFile: filePicker.selectFile,
  uploadFolder: filePicker.selectFolder,

  /** One task for each node, in their order. */
  submitUpload(
    destination: Destination | undefined,
    nodes: UploadFileNode[],
    belongInfo?: { name: string },
    toHead = false,
  ): (WebFileTask | DirTask)[] | undefined {
    if (!destination) return undefined;
    const queue = webUploader.taskQueue;
    if (!queue) throw new Error('The upload engine is not configured');
    if (nodes.length === 0) return [];
    // The given fields are spread last, so the empty strings only fill in for keys that were left
    // out.
    const destDir =
      destination instanceof FileNode
        ? destination
        : new FileNode({ pdir_key: '', dir_name: '', ...destination });
    // A group of that name is reused if there is one. Its tasks go into the group, so `toHead` has
    // no effect on them.
    const group =
      belongInfo && (webUploader.getBelongTask(belongInfo.name) ?? addGroup(queue, belongInfo));
    const batchId = Date.now();
    const tasks = nodes.map((fileNode, batchIndex) => {
      const task = new (fileNode.isDir() ? DirTask : WebFileTask)({ fileNode, destDir });
      task.setBatchInfo({ batchId, batchTotal: nodes.length, batchIndex });
      if (group) group.addSubTask(task);
      else if (toHead) queue.head(task);
      else queue.tail(task);
      return task;
    });
    if (support.sliceUpload()) uploadStats.addBatchTasks(tasks);
    // A reused group may have finished or failed already; it must wait again before the queue
    // starts, or its new tasks would sit in an ended group.
    if (group?.isDone() || group?.getState() === 'error') group.changeState('wait');
    queue.start();
    return tasks;
  },

  getBelongTask(name: string): WebBelongTask | undefined {
    return webUploader.belongTasks.get(name);
  },
};

function addGroup(queue: UploadTaskQueue, belongInfo: { name: string }): WebBelongTask {
  const group = new WebBelongTask({ belongInfo });
  queue.head(group);
  webUploader.belongTasks.set(belongInfo.name, group);
  group.$on('statechange', (_, state) => {
    // Only stopping frees the name. A group that is done stays listed and takes later submissions.
    if (state === 'stop') webUploader.belongTasks.delete(belongInfo.name);
  });
  return group;
}
