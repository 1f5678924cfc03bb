import { restoreDownload, zvDownload, type DownloadTask } from '@transfer/download';
import { taskRecordService } from '@transfer/records';
import { BelongTask, restoreUpload, zvUploader } from '@transfer/upload';
import type { ListedTask, WindowTask } from './listedTask';

/**
 * The tasks of earlier runs, each back in its queue. A damaged record is dropped alone.
 * `listed` answers the tasks that this run has made meanwhile; their records are left out.
 */
export async function restoreTasks(listed: () => readonly ListedTask[]): Promise<WindowTask[]> {
  const tasks: WindowTask[] = [];
  const damaged: string[] = [];
  for (const part of taskRecordService.loadTasks()) {
    const records = await part;
    const known = new Set(listed().map((task) => task.uniqueId_));
    for (const record of records) {
      if (known.has(record.uniqueId_)) continue;
      const task =
        record.bizType_ === 'download' ? restoreDownload(record) : await restoreUpload(record);
      if (task) tasks.push(task);
      else damaged.push(record.uniqueId_);
    }
  }
  if (damaged.length > 0) {
    console.error(`${damaged.length} task records are damaged`);
    void taskRecordService.deleteRecord(damaged);
  }
  // Only now, so that none gets on before the list records it.
  const isDownload = (task: WindowTask) => task.getBizType() === 'download';
  zvDownload.addTask(tasks.filter(isDownload) as DownloadTask[]);
  zvUploader.addTask(tasks.filter((task) => !isDownload(task) && !(task instanceof BelongTask)));
  return tasks;
}
