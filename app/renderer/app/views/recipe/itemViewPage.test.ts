// @vitest-environment happy-dom
import { shallowMount } from '@vue/test-utils';
import { expect, it, onTestFinished } from 'vitest';
import { computed, nextTick, ref, shallowRef } from 'vue';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { ZvList } from '@kit';
import { FileNode } from '@shared/model/fileNode';
import type { ItemView } from './itemView';
import ItemViewPage from './ItemViewPage.vue';

// The list stays as it was drawn while the view is hidden, so three cases count: the same folder
// changed while hidden, the view shown again, and the folder swapped while hidden.
it('draws what comes into a hidden list once that is shown again, but another folder at once', async () => {
  startTestWindow();
  store.registerModule('recent', {
    namespaced: true,
    getters: { listHeader: () => ({}) },
  } as never);
  onTestFinished(() => store.unregisterModule('recent'));
  // The first name also becomes the folder's key, so `folderWith('c')` is another folder than
  // `folderWith('a')`, not the same one with new children.
  const folderWith = (...names: string[]) => {
    const folder = new FileNode({ dir_key: names[0] });
    folder.addNodes(names.map((filename) => new FileNode({ file_id: filename, filename })));
    return folder;
  };
  const isShown = ref(true);
  const folder = shallowRef(folderWith('a'));
  const view = {
    alias: 'recent',
    state: computed(() => ({ viewMode: 'list', loadParams: {} })),
    activated: isShown,
    folder,
    nodeList: computed(() => folder.value.getKidNodes()),
    toolbarItems: ref([]),
    isToolbarHidden: ref(false),
  } as unknown as ItemView;
  // `ViewPage` has to be real: a stub would not render its slot. `ZvList` stays a stub, whose
  // props tell what would be drawn.
  const page = shallowMount(ItemViewPage, {
    props: { view },
    global: { plugins: [store], stubs: { ViewPage: false }, directives: { dragdrop: () => {} } },
  });
  const drawn = async () => {
    await nextTick();
    return page
      .getComponent(ZvList)
      .props('nodeList')
      .map((node) => node.getName());
  };

  expect(await drawn()).toEqual(['a']);
  isShown.value = false;
  // The folder now holds b and a, but the hidden list still gets only a.
  folder.value.unshiftNode(new FileNode({ file_id: 'b', filename: 'b' }));
  expect(await drawn()).toEqual(['a']);
  isShown.value = true;
  expect(await drawn()).toEqual(['b', 'a']);
  isShown.value = false;
  // Still hidden, yet the new folder's c arrives without waiting for `isShown`.
  folder.value = folderWith('c');
  expect(await drawn()).toEqual(['c']);
});
