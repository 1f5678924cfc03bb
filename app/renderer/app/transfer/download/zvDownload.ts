/*
 * Turns file nodes into download tasks and puts them on one queue that the whole window shares.
 * The submit methods differ only in the options they fill in; both meet in `submit`, which hands
 * the tasks to `addTask` and returns them to the caller. Tasks made elsewhere enter through
 * `addTask` directly.
 */
import { bridge } from '@shared/bridge';
import type { FileNode } from '@shared/model/fileNode';
import { zvTaskQueue } from '../tasks';
import type { DownloadOptions, ShareProtocolInfo } from './downloadOptions';
import { createDownload, type DownloadTask } from './treeTask';

let isListening = false;

/** The window's one entry for downloads. It queues them; listing and recording is the caller's. */
export const zvDownload = {
  taskQueue: new zvTaskQueue({ pendingCount: 4, runningCount: 2 }),

  selectFolder(present: string): Promise<string> {
    return bridge().fs.selectSaveDirectory(present);
  },

  submitDownload(
    savePath: string,
    fileNodes: readonly FileNode[],
    shareDir?: DownloadOptions['shareDir'],
    finished?: DownloadOptions['finished'],
    overwrite = false,
  ): DownloadTask[] {
    return submit(fileNodes, { savePath, shareDir, finished, overwrite });
  },

  submitProtocolDownload(
    savePath: string,
    fileNodes: readonly FileNode[],
    protocol: ShareProtocolInfo,
  ): DownloadTask[] {
    return submit(fileNodes, { savePath, protocol });
  },

  addTask(added: DownloadTask | DownloadTask[]): void {
    const tasks = [added].flat();
    // Nothing to queue, so the progress receiver isn't installed either.
    if (tasks.length === 0) return;
    // Before the tasks are queued, so that no progress can come without a receiver.
    listenToProgress();
    zvDownload.taskQueue.addTasks(tasks);
  },
};

function submit(
  fileNodes: readonly FileNode[],
  options: Omit<DownloadOptions, 'fileNode'>,
): DownloadTask[] {
  const tasks = fileNodes.map((fileNode) => createDownload({ ...options, fileNode }));
  zvDownload.addTask(tasks);
  return tasks;
}

/** Once a page: a second receiver would end all running downloads. */
function listenToProgress(): void {
  if (isListening) return;
  isListening = true;
  bridge().download.setTotalCallback((items) => {
    // An item brings the callback of its own download, so one receiver serves them all.
    for (const { callback, event } of items) callback(event);
  });
}
