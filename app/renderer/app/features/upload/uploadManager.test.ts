// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { afterAll, expect, it, vi } from 'vitest';
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { comeToRest, startTestWindow } from '@core/testWindow';
import { driveSpace } from '@shared/spaces';
import { registerManager } from '../transfers';
import { addWish } from './carryOut';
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
  // That of an earlier run comes back after what its successor was given.
  addWish({ name: 'a', paths: ['/T/a'], uploadContext: driveSpace.uploadContext });
  const names = () => store.state.manager!.taskRootNode.getAllTasks().map((task) => task.getName());
  await expect.poll(names).toEqual(['a', 'b']);
});
