// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { expect, it, onTestFinished } from 'vitest';
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { registerManager } from '@features/transfers';
import { navModule } from '@frame/navModule';
import { FileNode } from '@shared/model/fileNode';
import { registerSpace, safeboxSpace } from '@shared/spaces';
import { FileTask, LocalFileNode, uploadEngine } from '@transfer/upload';
import { location } from './location';

it('looks for the folder of an upload in the space that it went to', async () => {
  const asked: unknown[] = [];
  startTestWindow({
    'relq.invoke': async ({ name, data }: { name: string; data: { dir_key: string } }) => {
      asked.push([name, data.dir_key]);
      return { items: [] };
    },
    'sdk.disk.fetchDirPath': async () => ({ items: [] }),
  });
  registerSpace('safebox', () => safeboxSpace({ get: () => 'token', renew() {} }));
  store.registerModule('nav', navModule);
  registerManager();
  let located: Promise<void> | undefined;
  const locate = (_name: string, node: FileNode, options: Parameters<typeof location>[1]) =>
    (located = location(node, options));
  emitter.on('operator:action', locate as never);
  onTestFinished(() => void emitter.off('operator:action', locate as never));

  const fileNode = new LocalFileNode({ file_id: 'a', filename: 'a', _category: 'safebox' });
  const destDir = new FileNode({ dir_key: 'hidden', dir_name: 'Hidden' });
  await store.dispatch('manager/location', new FileTask(uploadEngine, { fileNode, destDir }));
  await located;
  expect(asked).toEqual([['SafeBoxDirPathGet', 'hidden']]);
});
