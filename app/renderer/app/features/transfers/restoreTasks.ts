import { inSteps, mapInSteps, nextTurn, type Steps } from '@shared/base/inSteps';
import { bridge } from '@shared/bridge';
import { groupBy } from '@shared/requests/itemRecords';
import { restoreDownload, zvDownload, type DownloadTask } from '@transfer/download';
import { taskRecorder, taskRecordService, type TaskRecord } from '@transfer/records';
import type { TaskOptions } from '@transfer/tasks';
import { restoreUpload, UploadWish, zvUploader } from '@transfer/upload';
import type { ListedTask, WindowTask } from './listedTask';

type BizType = TaskOptions['bizType'];

interface Kind {
  restore(record: TaskRecord): Steps<WindowTask | undefined>;
  /** Puts those that have come back into their queue. */
  takeUp(tasks: WindowTask[]): void;
}

const kinds: Record<BizType, Kind> = {
  download: {
    *restore(record) {
      yield;
      return restoreDownload(record);
    },
    takeUp: (tasks) => zvDownload.addTask(tasks as DownloadTask[]),
  },
  upload: {
    restore: restoreUpload,
    takeUp(tasks) {
      const isWish = (task: WindowTask) => task instanceof UploadWish;
      zvUploader.addTask(tasks.filter((task) => !isWish(task)));
      zvUploader.wishQueue.addTasks(tasks.filter(isWish));
    },
  },
  // The safebox group has a queue of its own.
  belong: { restore: restoreUpload, takeUp: () => {} },
};

/**
 * The tasks of earlier runs, each back in its queue. A damaged record is dropped alone.
 * `listed` answers the tasks that this run has made meanwhile; their records are left out.
 */
export async function restoreTasks(listed: () => readonly ListedTask[]): Promise<WindowTask[]> {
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
        // The safebox group's tells no kind.
        const { restore } = kinds[record.bizType_ as BizType] ?? kinds.belong;
        const task = yield* restore(record);
        if (task) task.firstId_ = String(record.firstId_ ?? record.id_);
        restored.set(key, task);
        yield;
      }
      const task = restored.get(key);
      if (task) told.push(task);
    }
    return told;
  }
  await taskRecorder.resume((records) => inSteps(restoreBatch(records)));
  const tasks = await inOrder([...restored.values()].filter((task) => task !== undefined));
  const damaged = [...restored.keys()].filter((key) => !restored.get(key));
  if (damaged.length > 0) {
    console.error(`${damaged.length} task records are damaged`);
    void taskRecordService.deleteRecord(damaged);
  }
  const open = [...listed(), ...tasks].filter(
    (task) => task.getBizType() === 'download' && !task.isDone(),
  );
  bridge().download.keepDownloads(open.map((task) => task.uniqueId_));
  const ofKind = groupBy(tasks, (task) => task.getBizType());
  // Queueing, listing and showing very many takes long enough by itself.
  await nextTurn();
  // Only now, so that none gets on before the list records it.
  for (const [kind, { takeUp }] of Object.entries(kinds)) takeUp(ofKind[kind] ?? []);
  return tasks;
}

/** In that in which the user chose them. A hundred thousand sorted at once would hold up the window. */
async function inOrder(tasks: readonly WindowTask[]): Promise<WindowTask[]> {
  // An id is the time, and how many tasks the run had made by then.
  const parts = groupBy(tasks, (task) => task.firstId_.split('_')[0]!);
  const countOf = (task: WindowTask) => Number(task.firstId_.split('_')[1]);
  const byCount = (one: WindowTask, other: WindowTask) => countOf(one) - countOf(other);
  const sorted = await mapInSteps(Object.keys(parts).sort(), (time) => parts[time]!.sort(byCount));
  return sorted.flat();
}
