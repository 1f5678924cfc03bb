// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { afterAll, expect, it, vi } from 'vitest';
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { comeToRest, startTestWindow } from '@core/testWindow';
import { registerManager } from '../transfers';
import { initUpload } from './uploadManager';

afterAll(comeToRest);

it('asks once where to put what the file manager names twice', async () => {
  vi.stubGlobal('navigation', new EventTarget());
  const taken = vi.fn();
  startTestWindow({
    'upload.setTotalCallback': () => {},
    'fs.pathKinds': () => new Promise(() => {}),
    'shellUploadService.taken': taken,
  });
  registerManager();
  initUpload();
  for (const paths of [['/T/a'], ['/T/a'], ['/T/b']]) emitter.emit('upload:shellUpload', paths);
  await expect.poll(() => taken).toHaveBeenCalledTimes(3);
  const names = store.state.manager!.taskRootNode.getAllTasks().map((task) => task.getName());
  expect(names).toEqual(['a', 'b']);
});
