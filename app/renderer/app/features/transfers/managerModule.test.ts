// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { beforeEach, expect, it } from 'vitest';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { FileNode } from '@shared/model/fileNode';
import { zvDownload } from '@transfer/download';
import { taskRecordService } from '@transfer/records';
import { registerManager } from './managerModule';

const listedNames = () =>
  store.state.manager!.taskRootNode.getAllTasks().map((task) => task.getName());

async function storedRows() {
  await store.dispatch('manager/storeRecordList');
  return taskRecordService.loadTasks();
}

/** Downloads that the service refuses. */
async function addFailed(...names: string[]) {
  const nodes = names.map((filename) => new FileNode({ file_id: filename, filename }));
  const tasks = zvDownload.submitDownload('/to', nodes);
  store.commit('manager/addTasks', tasks);
  await expect.poll(() => store.getters['manager/runningTaskCnt']).toBe('!');
  return tasks;
}

beforeEach(async () => {
  startTestWindow({
    'download.setTotalCallback': () => {},
    'sdk.disk.checkDownloadFile': () => Promise.reject({ ret: 1020, msg: 'gone' }),
  });
  registerManager();
  await store.dispatch('manager/clearAll');
});

it('never writes the record of a cancelled task again', async () => {
  const [task] = await addFailed('a');
  expect(store.getters['manager/managerState']).toBe('error');
  expect(store.getters['manager/hasUnfinishedTasks']).toBe(true);
  expect(await storedRows()).toMatchObject([{ name_: 'a', saveState_: 'error' }]);
  await store.dispatch('manager/cancelTask', task!);
  task!.restart();
  await expect.poll(() => task!.getState()).toBe('wait');
  expect(await storedRows()).toEqual([]);
  expect(store.getters['manager/hasUnfinishedTasks']).toBe(false);
});

it('drops a damaged record alone, and doubles no task that was added before the restore', async () => {
  await addFailed('new');
  const [row] = await storedRows();
  const earlier = { ...row!, uniqueId_: 'earlier', hasLocalName_: true, name_: 'old' };
  await taskRecordService.recordReceiver([earlier, { uniqueId_: 'bad', bizType_: 'download' }]);
  await store.dispatch('manager/loadRecordList');
  expect(listedNames()).toEqual(['new', 'old']);
  expect(await storedRows()).toHaveLength(2);
});
