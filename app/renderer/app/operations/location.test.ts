// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { expect, it, onTestFinished, vi } from 'vitest';
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { registerManager } from '@features/transfers';
import { navModule } from '@frame/navModule';
import { FileNode } from '@shared/model/fileNode';
import { registerSpace, safeboxSpace } from '@shared/spaces';
import { zvToast } from '@shared/ui';
import { FileTask, LocalFileNode, uploadEngine } from '@transfer/upload';
import { location } from './location';

// Two rounds run the same steps, first with a named destination folder and then with one whose
// `dir_name` is undefined. Each reply is held back until the test has switched the search state,
// so `location` finds on its return that the user has gone elsewhere.
it('looks for the folder of an upload in the space that it went to, and names it where that has no name', async () => {
  const asked: unknown[] = [];
  let leave = () => {};
  let hasLeft: Promise<void> | undefined;
  startTestWindow({
    'relq.invoke': async ({ name, data }: { name: string; data: { dir_key: string } }) => {
      asked.push([name, data.dir_key]);
      // Holds the path back. If it came at once, `location` could open the folder before the
      // search state changes, and no message would be said.
      await hasLeft;
      return { items: [] };
    },
    'sdk.disk.fetchDirPath': async () => ({ items: [] }),
  });
  registerSpace('safebox', () => safeboxSpace({ get: () => 'token', renew() {} }));
  store.registerModule('nav', navModule);
  registerManager();
  // The handler keeps the promise of `location`, because the test needs its end and not only that
  // of the dispatch which sets it off.
  let located: Promise<void> | undefined;
  const locate = (_name: string, node: FileNode, options: Parameters<typeof location>[1]) =>
    (located = location(node, options));
  emitter.on('operator:action', locate as never);
  onTestFinished(() => void emitter.off('operator:action', locate as never));

  const say = vi.spyOn(zvToast, 'info').mockReturnValue({} as never);
  onTestFinished(() => say.mockRestore());
  // The upload has followed its file into the second one.
  for (const dir_name of ['Hidden', undefined]) {
    const fileNode = new LocalFileNode({ file_id: 'a', filename: 'a', _category: 'safebox' });
    const destDir = new FileNode({ dir_key: 'hidden', dir_name });
    hasLeft = new Promise((settled) => (leave = settled));
    await store.dispatch('manager/location', new FileTask(uploadEngine, { fileNode, destDir }));
    // Flips the flag instead of setting it, so that the second round is a change as well.
    store.commit('control/triggerSearching', { searching: !store.state.control.searching });
    leave();
    await located;
  }
  expect(asked).toEqual([1, 2].map(() => ['SafeBoxDirPathGet', 'hidden']));
  const left = (name: string) => [`您已离开，“${name}”未打开`];
  // The second message names `a`, the upload's file: `location` takes `options.name` when the node
  // has no name of its own.
  expect(say.mock.calls).toEqual([left('Hidden'), left('a')]);
});
