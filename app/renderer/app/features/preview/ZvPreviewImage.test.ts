// @vitest-environment happy-dom
import { enableAutoUnmount, mount } from '@vue/test-utils';
import { afterEach, expect, it, vi } from 'vitest';
import { nextTick } from 'vue';
import { kitPlugin, ZvList } from '@kit';
import { FileNode } from '@shared/model/fileNode';
import { startTestWindow } from '@core/testWindow';
import { createPreviewHandle } from './previewHandle';
import ZvPreviewImage from './ZvPreviewImage.vue';

// The components are attached to the shared document body, so each must leave it before the next
// test looks there.
enableAutoUnmount(afterEach);

const pictures = (ids: string) =>
  [...ids].map((id) => new FileNode({ file_id: id, filename: `${id}.jpg` }));

// The viewer goes from 'a' to 'd' before the folder is listed anew. If 'd' is still there, it ends
// up selected and current. If not, nothing is selected and the keys start from its neighbour: 'e',
// the next one behind it, or 'c', the last one ahead, when nothing behind is left.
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
      source: { held: () => folder.getKidImages(), isWhole: () => true, loadMore: vi.fn() },
      handle: createPreviewHandle(),
      rights: {},
    },
    global: { plugins: [kitPlugin] },
    attachTo: document.body,
  });
  for (let step = 0; step < 3; step += 1) await viewer.get('.is-next').trigger('click');
  const opened = folder.getKidNodes()[0]!;
  opened.setSelected(true);
  // Only 'a' stays the same object. The others are new ones with old ids, so the viewer must find
  // its picture by id and select the object that the list now holds.
  folder.setKidNodes([opened, ...pictures(renewed.then.slice(1))]);
  await list.setProps({ nodeList: folder.getKidNodes() });
  viewer.unmount();
  // Lets the list draw what the closing viewer has changed.
  await nextTick();
  const ids = folder.getSelectedKids().map((node) => node.getId());
  expect([ids.join(''), list.get('.is-current').text()]).toEqual([
    renewed.selected,
    expect.stringContaining(renewed.current),
  ]);
});

/** A folder whose pages come when the test says so; each is a picture or a document by its case. */
function openFirst(...pages: string[]) {
  startTestWindow();
  const folder = new FileNode({ dir_key: 'folder', dir_name: '照片' });
  const asked: (() => Promise<unknown>)[] = [];
  // Takes the next page off `pages`; the folder counts as whole once none is left. A small letter
  // becomes a picture such as 'a.jpg', a capital a file without an extension.
  const listPage = () => {
    const nodes = [...pages.shift()!].map((id) => {
      return new FileNode({ file_id: id, filename: id === id.toLowerCase() ? `${id}.jpg` : id });
    });
    folder.addNodes(nodes);
    folder.setLoadDone(pages.length === 0);
  };
  listPage();
  const viewer = mount(ZvPreviewImage, {
    props: {
      fileNode: folder.getKidNodes()[0]!,
      source: {
        held: () => folder.getKidImages(),
        isWhole: () => folder.isLoadDone(),
        loadMore: () =>
          new Promise((answer) => {
            // The viewer's request stays open until the test calls this entry. The page 'lost'
            // adds nothing and answers false.
            asked.push(() => {
              const hasCome = pages[0] !== 'lost';
              if (hasCome) listPage();
              else pages.shift();
              answer(hasCome);
              // A timer runs after the pending promise callbacks, so the viewer has dealt with the
              // page, and perhaps asked for another, before the test goes on.
              return new Promise((resolve) => setTimeout(resolve));
            });
          }),
      },
      handle: createPreviewHandle(),
      rights: {},
    },
    global: { plugins: [kitPlugin] },
    attachTo: document.body,
  });
  const shown = () => viewer.get('[role=dialog]').attributes('aria-label');
  return { viewer, asked, shown, next: () => viewer.find('.is-next') };
}

it('goes on through a list until a picture comes, and moves to it once it is there', async () => {
  const { asked, shown, next } = openFirst('aB', 'CDE', 'FGh', 'I');
  await next().trigger('click');
  await asked[0]!();
  // 'CDE' holds no picture, so a second request is out while 'a' stays on show. 'FGh' then brings
  // 'h' and the move that the click asked for.
  expect([shown(), asked.length]).toEqual(['a.jpg', 2]);
  await asked[1]!();
  expect(shown()).toBe('h.jpg');
  expect(next().exists()).toBe(true);
  // 'I' is the last page and has no picture, so there is nothing left to go on to.
  await asked[2]!();
  expect(next().exists()).toBe(false);
});

it('says that no other picture follows, or that none has come, only to who has asked', async () => {
  const { viewer, asked, shown, next } = openFirst('aB', 'lost', 'C', 'D');
  // This request was made without a click, so its failure is not shown. After the click, 'C' and
  // 'D' bring no picture either, and the user is told that this was the last.
  await asked[0]!();
  expect(viewer.text()).not.toContain('加载失败');
  await next().trigger('click');
  await asked[1]!();
  await asked[2]!();
  expect([shown(), next().exists()]).toEqual(['a.jpg', false]);
  expect(viewer.text()).toContain('已是最后一张');
});

it('lists nothing more once it is closed', async () => {
  const { viewer, asked } = openFirst('aB', 'C', 'D');
  viewer.unmount();
  // The page comes after closing. In an open viewer, a page without pictures leads to another
  // request while more are to come; here it must not.
  await asked[0]!();
  expect(asked).toHaveLength(1);
});
