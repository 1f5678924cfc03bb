import { restoreDownload, zvDownload } from '@transfer/download';
import { taskRecordService, type TaskRecord } from '@transfer/records';
import { BelongTask, restoreUpload, zvUploader } from '@transfer/upload';
import type { ListedTask } from './listedTask';

/**
 * The tasks of earlier runs, each back in its queue. A damaged record is dropped alone.
 * `listed` answers the tasks that this run has made meanwhile; their records are left out.
 */
export async function restoreTasks(listed: () => readonly ListedTask[]): Promise<ListedTask[]> {
  const records = await taskRecordService.loadTasks();
  const known = new Set(listed().map((task) => task.uniqueId_));
  const tasks: ListedTask[] = [];
  const damaged: string[] = [];
  for (const record of records) {
    if (known.has(record.uniqueId_)) continue;
    const task = await restore(record);
    if (task) tasks.push(task);
    else damaged.push(record.uniqueId_);
  }
  if (damaged.length > 0) {
    console.error(`${damaged.length} task records are damaged`);
    void taskRecordService.deleteRecord(damaged);
  }
  return tasks;
}

async function restore(record: TaskRecord): Promise<ListedTask | undefined> {
  if (record.bizType_ === 'download') {
    const download = restoreDownload(record);
    if (download) zvDownload.addTask(download);
    return download;
  }
  const upload = await restoreUpload(record);
  if (upload && !(upload instanceof BelongTask)) zvUploader.addTask(upload);
  return upload;
}
