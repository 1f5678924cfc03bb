// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { registerManager } from '@features/transfers';
import { FileNode } from '@shared/model/fileNode';
import { zvDownload } from '@transfer/download';
import { taskRecordService } from '@transfer/records';
import { uploadEngine } from '@transfer/upload';
import { followMainProcess } from './mainProcessMessages';

it('confirms a quit only when the records of the transfers are stored, and then neither writes nor uploads', async () => {
  vi.useFakeTimers();
  const setRenderFinish = vi.fn();
  const preUpload = vi.fn(async () => ({}));
  const main = startTestWindow({
    'sdk.disk.checkUploadFile': preUpload,
    'download.setTotalCallback': () => {},
    'sdk.disk.checkDownloadFile': () => new Promise(() => {}),
    'shellUploadService.on': () => {},
    'ui.setRenderFinish': setRenderFinish,
  });
  // Takes over the resolver of the pending write, so the test decides when the records count as
  // stored.
  let stored = (_isStored: boolean) => {};
  const write = vi
    .spyOn(taskRecordService, 'storeBundle')
    .mockReturnValue(new Promise((resolve) => (stored = resolve)));
  vi.spyOn(taskRecordService, 'deleteRecord').mockResolvedValue();
  registerManager();
  followMainProcess();
  const nodes = Array.from({ length: 500 }, (_, index) => new FileNode({ file_id: `${index}` }));
  const tasks = zvDownload.submitDownload('/to', nodes);
  store.commit('manager/addTasks', tasks);
  await store.dispatch('manager/pauseAll');

  const file = { filename: 'a' } as Parameters<typeof uploadEngine.preUpload>[0];
  // This one, before the quit, is the single upload check that may reach the service.
  await uploadEngine.preUpload(file, 'disk');
  main.send('zv:renderQuit');
  await vi.advanceTimersByTimeAsync(0);
  // The records are still being written here, yet uploads have already stopped, so this call must
  // not add a second check.
  void uploadEngine.preUpload(file, 'disk');
  expect(setRenderFinish).not.toHaveBeenCalled();
  stored(true);
  await vi.advanceTimersByTimeAsync(0);
  expect(setRenderFinish).toHaveBeenCalledOnce();
  // The records may be spread over several bundles, so the keys of all calls are put together. A
  // set of 500 shows that no task was left out.
  const keys = write.mock.calls.flatMap(([, records]) => records.map((row) => row.uniqueId_));
  expect(new Set(keys).size).toBe(500);

  // Watches the writing of single records from here on. The task does start again, as its state
  // shows, but five seconds later nothing may have been written, because the quit has closed the
  // record list.
  const writeEach = vi.spyOn(taskRecordService, 'recordReceiver').mockResolvedValue(true);
  tasks[0]!.start();
  await vi.advanceTimersByTimeAsync(5000);
  expect(tasks[0]!.isPause()).toBe(false);
  expect(writeEach).not.toHaveBeenCalled();
  expect(preUpload).toHaveBeenCalledOnce();
});
