// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils';
import { expect, it } from 'vitest';
import { startTestWindow } from '@core/testWindow';
import type { DirItem } from '@protocol';
import { FileNode } from '@shared/model/fileNode';
import type { OfflineFileNode } from '@transfer/offline';
import ZvOfflineResult from './ZvOfflineResult.vue';

it('saves into no folder that was deleted after it was chosen', async () => {
  // Keeps the callbacks handed to the fake's `then`. A bare thenable stands in for a promise
  // because a promise settles once, while this test answers the same listing twice.
  const lists: ((answer: { dir_list: DirItem[] }) => void)[] = [];
  startTestWindow({
    'sdk.disk.fetchDirList': () => ({ then: (tell: (typeof lists)[0]) => void lists.push(tell) }),
  });
  const folder = (name: string) => ({ dir_key: name, dir_name: name });
  const file = new FileNode({ file_id: 'film', filename: 'film.mp4' });
  const dialog = mount(ZvOfflineResult, {
    props: {
      rootNode: new FileNode(folder('top')),
      fileNodes: [Object.assign(file, { getPath: () => '' }) as unknown as OfflineFileNode],
      type: 'torrent',
      name: 'film',
    },
  });
  const save = dialog.get<HTMLButtonElement>('.is-primary');
  await dialog.get('.offline-place button').trigger('click');
  lists[0]!({ dir_list: [folder('old')] });
  await flushPromises();
  // Row 0 is the root 'top', row 1 the only folder listed below it, 'old'.
  await dialog.findAll('.zv-tree-row')[1]!.trigger('click');
  expect([save.element.disabled, dialog.get('.offline-place').text()]).toEqual([
    false,
    expect.stringContaining('old'),
  ]);

  // The first request is answered again, now without the chosen 'old'. Saving is barred from then
  // on until another row is chosen; the root in row 0 is still there and makes it possible again.
  lists[0]!({ dir_list: [] });
  await flushPromises();
  expect(save.element.disabled).toBe(true);
  await dialog.findAll('.zv-tree-row')[0]!.trigger('click');
  expect(save.element.disabled).toBe(false);
});
