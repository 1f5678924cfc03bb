/*
 * Drives a flat view with several categories against a stubbed service and compares the requests
 * that it sends. Each listing request is noted as category, direction and version, so the final
 * list tells what was fetched, what was reused and what began anew.
 */
import { Library } from '@base/fileKinds';
// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { FileNode } from '@shared/model/fileNode';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { flatView } from './flatView';
import { librarySource } from './librarySource';
import type { ViewState } from './viewParts';

interface Request {
  group_id: number;
  local_version: string;
  is_desc_order: boolean;
}

it('pages each category by its own version, and begins all anew for another order', async () => {
  const asked: string[] = [];
  startTestWindow({
    'relq.invoke': ({ name, data }: { name: string; data: Request }) => {
      // Answered without being noted, to keep the list to the listing requests.
      if (name === 'DiskUserConfigGet') return Promise.resolve({});
      asked.push(`${data.group_id} ${data.is_desc_order ? 'down' : 'up'} ${data.local_version}`);
      // The number of the request becomes both the file's id and the version, so 'v3' is what the
      // third request brought.
      const id = `v${asked.length}`;
      return Promise.resolve({
        FileItem_items: [{ file_id: id, filename: id }],
        server_version: id,
      });
    },
  });
  store.state.userInfo.main_dir_key = 'top';
  const categories = ['all', 'doc', 'xls'].map((key) => new FileNode({ dir_key: key }));
  const view = flatView<ViewState & { groupId: number }>({
    alias: 'doc',
    sortField: 2,
    headerItems: [{ text: '名称', name: 'name', sortable: true, reverse: true, sortField: 2 }],
    sortMenu: [],
    menuItems: () => [],
    shown: ({ groupId }) => categories[groupId]!,
    source: ({ groupId }, order) =>
      librarySource({ libId: Library.documents, suffixList: { groupId } }, order),
  });
  const state = { ...view.state(), groupId: 1 };
  const show = (groupId: number) =>
    view.actions.loadFiles({ state: Object.assign(state, { groupId }) });

  await show(1);
  await show(2);
  await show(1);
  // Showing category 1 again sent nothing, so this is the third request, and it goes on from 'v1'
  // although category 2 has reached 'v2'.
  await view.actions.loadMoreFiles({ state });
  expect(categories[1]!.getKidNodes().map((node) => node.getId())).toEqual(['v1', 'v3']);
  // Both categories lose their versions: category 1 is listed again at once, category 2 when it is
  // shown.
  await view.actions.switchSort({ state }, { sortField: 2, reverse: false });
  await show(2);
  expect(asked).toEqual(['1 up ', '2 up ', '1 up v1', '1 down ', '2 down ']);
});
