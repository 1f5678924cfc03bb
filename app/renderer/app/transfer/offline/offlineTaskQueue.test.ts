// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { startTestWindow } from '@core/testWindow';
import { OfflineTask, OfflineTaskQueue } from './index';

it('is no longer paused once the service tells of progress', async () => {
  const record = { task_id: '1', task_name: 'a', task_size: 9 };
  startTestWindow({
    'relq.invoke': async () => ({
      task_list: [{ ...record, current_size: 4 }],
    }),
  });
  const queue = new OfflineTaskQueue();
  const task = new OfflineTask(record);
  // Subscribes the queue to the task's changes.
  queue.tail(task);
  queue.changeState('running');
  // The only unfinished task rests, so the queue pauses too.
  task.changeState('pause');
  expect(queue.getState()).toBe('pause');
  // 4 bytes and no finished status: `follow` moves the task to "process", which takes the queue
  // out of "pause".
  await queue.updateTaskStatus();
  expect(queue.getState()).toBe('running');
});
