/*
 * Follows a batch of tasks through their state changes and sends one speed report when the last is
 * done.
 */
import { store } from '@core/store';
import { report } from '@shared/base/report';
import { TaskState, type zvTask } from '@transfer/tasks';

const RECORD_IDS = {
  folders: { member: 180000726, other: 180000727 },
  files: { member: 180000722, other: 180000724 },
};

/** Reports the speed of tasks submitted together once all are done, unless the user held one up. */
export function addBatchTasks(tasks: readonly zvTask[]): void {
  const totalSize = tasks.reduce((sum, task) => sum + task.getSize(), 0);
  const ids = RECORD_IDS[tasks.some((task) => task.getType() === 'dir') ? 'folders' : 'files'];
  let left = tasks.length;
  // A batch without any size has no speed to tell.
  let isIgnored = totalSize === 0;
  let failed = 0;
  let startTime: number | undefined;

  const follow = (state: TaskState) => {
    if (state === TaskState.PAUSE || state === TaskState.STOP) isIgnored = true;
    else if (state === TaskState.FAIL) failed = 1;
    else if (state === TaskState.PENDING) startTime ??= performance.now();
    // The countdown stands behind the first test, so only a finished task lowers it.
    if (state !== TaskState.DONE || --left > 0 || isIgnored || startTime === undefined) return;
    // At least a millisecond is counted, which keeps the division below from zero. A total of
    // 10,485,760 in 5 s gives a delay of 2048.
    const seconds = Math.max(1, performance.now() - startTime) / 1000;
    const id = store.getters['userInfo/vip'] ? ids.member : ids.other;
    report.md({ id, code: failed, type: failed, delay: Math.floor(totalSize / seconds / 1024) });
  };
  for (const task of tasks) task.$on('statechange', follow);
}
