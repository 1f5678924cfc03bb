// @vitest-environment happy-dom
import { enableAutoUnmount, mount } from '@vue/test-utils';
import { afterEach, expect, it } from 'vitest';
import { nextTick } from 'vue';
import { kitPlugin, ZvList } from '@kit';
import { FileNode } from '@shared/model/fileNode';
import { startTestWindow } from '@core/testWindow';
import { createPreviewHandle } from './previewHandle';
import ZvPreviewImage from './ZvPreviewImage.vue';

enableAutoUnmount(afterEach);

const pictures = (ids: string) =>
  [...ids].map((id) => new FileNode({ file_id: id, filename: `${id}.jpg` }));

it.each([
  { what: 'the same list', then: 'abcdef', selected: 'd', current: 'd' },
  { what: 'one without others', then: 'acdf', selected: 'd', current: 'd' },
  { what: 'one without the picture', then: 'abcef', selected: '', current: 'e' },
  { what: 'one without its end', then: 'abc', selected: '', current: 'c' },
])('leaves what was seen last to the keys, also in $what, listed anew', async (renewed) => {
  startTestWindow();
  const folder = new FileNode({ dir_key: 'folder', dir_name: '照片' });
  folder.setKidNodes(pictures('abcdef'));
  const props = { listHeader: { items: [] }, selectable: true, hasLoadDone: true };
  const list = mount(ZvList, {
    props: { ...props, nodeList: folder.getKidNodes(), loadAll: async () => true },
    global: { plugins: [kitPlugin] },
    attachTo: document.body,
  });
  const viewer = mount(ZvPreviewImage, {
    props: {
      fileNode: folder.getKidNodes()[0]!,
      source: () => folder.getKidImages(),
      handle: createPreviewHandle(),
      rights: {},
    },
    global: { plugins: [kitPlugin] },
    attachTo: document.body,
  });
  for (let step = 0; step < 3; step += 1) await viewer.get('.is-next').trigger('click');
  const opened = folder.getKidNodes()[0]!;
  opened.setSelected(true);
  folder.setKidNodes([opened, ...pictures(renewed.then.slice(1))]);
  await list.setProps({ nodeList: folder.getKidNodes() });
  viewer.unmount();
  await nextTick();
  const ids = folder.getSelectedKids().map((node) => node.getId());
  expect([ids.join(''), list.get('.is-current').text()]).toEqual([
    renewed.selected,
    expect.stringContaining(renewed.current),
  ]);
});
