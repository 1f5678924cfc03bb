// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { beforeEach, expect, it, vi } from 'vitest';
import { startTestWindow } from '@core/testWindow';
import { zvToast } from '@shared/ui';
import { taskRecorder, type RecordedTask } from './taskRecorder';
import { taskRecordService } from './taskRecordService';
import { TaskRows } from './taskRows';

/**
 * Checks against an in-memory IndexedDB what stays stored when writes of task records overlap,
 * fail or can't be read back. The stubs have just what `recordsOf` and `keysOf` need; their
 * category is undefined, so records are stored unsealed.
 */
const [a, b, c, d] = ['a', 'b', 'c', 'd'].map(
  (uniqueId_) =>
    ({ uniqueId_, getCategory() {}, toRecord: () => ({ uniqueId_ }) }) as unknown as RecordedTask,
) as [RecordedTask, RecordedTask, RecordedTask, RecordedTask];

async function bundled(): Promise<string[]> {
  const keys: string[] = [];
  for await (const { records } of taskRecordService.loadBundles())
    keys.push(...records.map((record) => record.uniqueId_));
  return keys;
}

beforeEach(async () => {
  startTestWindow({});
  await taskRecordService.clearAllTask();
});

it('keeps in a bundle what was on the way to a row of its own when the bundle was begun', async () => {
  const rows = new TaskRows();
  // Both calls start before either write ends. `storeEach` noted the older bundles, here none,
  // before the new one existed, so its late `takeOut` leaves `a` in there.
  await Promise.all([rows.storeEach([a]), rows.storeTogether([a, b])]);
  // Forgetting `b` rewrites the bundle from memory, which would lose `a` had it been taken out.
  await rows.forget([b]);
  expect(await bundled()).toEqual(['a']);
});

it('writes no bundle again that was cleared while tasks of it were being forgotten', async () => {
  const rows = new TaskRows();
  await rows.storeTogether([a, b]);
  await rows.storeTogether([c, d]);
  // Stands in for the first rewrite, of the bundle left with `b`. By the second, left with `d`,
  // `forgetAll` has emptied `bundles`, so `forget` skips it.
  vi.spyOn(taskRecordService, 'storeBundle').mockImplementationOnce(async () => {
    await rows.forgetAll();
    return true;
  });
  await rows.forget([a, c]);
  expect(await bundled()).toEqual([]);
});

it("keeps a bundle that can't be read at a start", async () => {
  await new TaskRows().storeTogether([a, b]);
  // Throws only once, so that `bundled` can read again afterwards.
  vi.spyOn(IDBObjectStore.prototype, 'get').mockImplementationOnce(() => {
    throw new Error('unreadable');
  });
  await taskRecorder.resume(async () => []);
  expect(await bundled()).toEqual(['a', 'b']);
});

it('says why, and holds up a quit, when a full disk refuses a task', async () => {
  const say = vi.spyOn(zvToast, 'error').mockReturnValue(undefined);
  const put = vi.spyOn(taskRecordService, 'recordReceiver').mockResolvedValue(false);
  const task = { ...a, isStop: () => false, isDone: () => false } as RecordedTask;
  taskRecorder.follow(task);
  const { unstored } = taskRecorder;
  await taskRecorder.recordNow(task);
  expect(say).toHaveBeenCalledOnce();
  // `isThere` is read before `save` tries again, which is still refused.
  expect([unstored.isThere(), await unstored.save()]).toEqual([true, false]);
  put.mockRestore();
  // Here the order matters the other way: `isThere` must be read after the save that succeeds.
  expect([await unstored.save(), unstored.isThere()]).toEqual([true, false]);
});
