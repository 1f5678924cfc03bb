import { inSteps, mapInSteps, type Steps } from '@shared/base/inSteps';
import { bridge } from '@shared/bridge';
import { groupBy } from '@shared/requests/itemRecords';
import { restoreDownload, zvDownload, type DownloadTask } from '@transfer/download';
import { taskRecorder, taskRecordService, type TaskRecord } from '@transfer/records';
import { BelongTask, restoreUpload, UploadWish, zvUploader } from '@transfer/upload';
import type { ListedTask, WindowTask } from './listedTask';

/**
 * The tasks of earlier runs, each back in its queue. A damaged record is dropped alone.
 * `listed` answers the tasks that this run has made meanwhile; their records are left out.
 */
export async function restoreTasks(listed: () => readonly ListedTask[]): Promise<WindowTask[]> {
  const found: WindowTask[] = [];
  const damaged: string[] = [];
  const restored = new Map<string, WindowTask | undefined>();
  /** Answers all tasks that the records tell of, also those of which something newer was read before. */
  function* restoreBatch(records: TaskRecord[]): Steps<WindowTask[]> {
    const known = new Map(listed().map((task) => [task.uniqueId_, task.getId()]));
    const told: WindowTask[] = [];
    for (const record of records) {
      const key = record.uniqueId_;
      // All safebox groups share one key: an earlier run's brings its tasks into that of this run.
      if (known.has(key) && known.get(key) === record.id_) continue;
      if (!restored.has(key)) {
        const task =
          record.bizType_ === 'download' ? restoreDownload(record) : yield* restoreUpload(record);
        restored.set(key, task);
        if (task) found.push(task);
        else damaged.push(key);
        yield;
      }
      const task = restored.get(key);
      if (task) told.push(task);
    }
    return told;
  }
  await taskRecorder.resume((records) => inSteps(restoreBatch(records)));
  const tasks = await inOrderOfKeys(found);
  if (damaged.length > 0) {
    console.error(`${damaged.length} task records are damaged`);
    void taskRecordService.deleteRecord(damaged);
  }
  const isDownload = (task: ListedTask) => task.getBizType() === 'download';
  const open = [...listed(), ...tasks].filter((task) => isDownload(task) && !task.isDone());
  bridge().download.keepDownloads(open.map((task) => task.uniqueId_));
  // Only now, so that none gets on before the list records it.
  const isWish = (task: WindowTask) => task instanceof UploadWish;
  zvDownload.addTask(tasks.filter(isDownload) as DownloadTask[]);
  zvUploader.addTask(
    tasks.filter((task) => !isDownload(task) && !isWish(task) && !(task instanceof BelongTask)),
  );
  zvUploader.wishQueue.addTasks(tasks.filter(isWish));
  return tasks;
}

/** However they are stored. A hundred thousand sorted at once would hold up the window. */
async function inOrderOfKeys(tasks: readonly WindowTask[]): Promise<WindowTask[]> {
  const parts = groupBy(tasks, (task) => task.uniqueId_.slice(0, 2));
  const byKey = (one: WindowTask, other: WindowTask) => (one.uniqueId_ < other.uniqueId_ ? -1 : 1);
  const sorted = await mapInSteps(Object.keys(parts).sort(), (start) => parts[start]!.sort(byKey));
  return sorted.flat();
}
