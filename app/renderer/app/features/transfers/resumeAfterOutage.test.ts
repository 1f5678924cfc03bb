// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { startTestWindow } from '@core/testWindow';
import type { zvTask } from '@transfer/tasks';
import { resumingAfterOutage } from './resumeAfterOutage';

/**
 * Read by the answer below at each call, so a test can end the outage while timers run.
 */
let isAway: boolean;
beforeEach(() => {
  vi.useFakeTimers();
  startTestWindow({
    'relq.invoke': async () => {
      if (isAway) throw { ret: -101, msg: 'away' };
      return {};
    },
  });
});
afterEach(() => void vi.useRealTimers());

/** Fails with the code, and again at every new try unless the service has helped it by then. */
function failedTask(ret: number, hasArrived = () => false, children: zvTask[] = []) {
  let fails = true;
  // A restart clears the failure only if `hasArrived` says so; by default the task stays failed
  // however often it is tried.
  const restart = vi.fn(() => void (fails = !hasArrived()));
  const task = {
    isFail: () => fails,
    getErrorInfo: () => ({ ret }),
    getSubTasks: () => children,
    restart,
  };
  return task as unknown as zvTask & { restart: typeof restart };
}

it('takes up what an outage has ended once the service is back, and nothing else', async () => {
  isAway = true;
  const cut = failedTask(-8001, () => true);
  // The folder's own code 0 is no outage, so it is found through its second child; the restart
  // goes to the folder alone.
  const folder = failedTask(0, () => true, [failedTask(1020), failedTask(-101)]);
  const refused = failedTask(1020);
  const hopeless = failedTask(-8001);
  const tasks = [cut, folder, refused, hopeless];
  const hours = 3_600_000;

  resumingAfterOutage(() => tasks)();
  // Some 1,200 pauses of 15 s pass, yet no try is used up while the service is away.
  await vi.advanceTimersByTimeAsync(5 * hours);
  expect(tasks.flatMap(({ restart }) => restart.mock.calls)).toEqual([]);
  isAway = false;
  await vi.advanceTimersByTimeAsync(5 * hours);
  // The hopeless task stops at the limit of 20 tries, after which no timer is left.
  expect(tasks.map(({ restart }) => restart.mock.calls.length)).toEqual([1, 1, 0, 20]);
  expect(vi.getTimerCount()).toBe(0);
});
