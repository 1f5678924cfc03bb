// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { expect, it, vi } from 'vitest';
import { nextTick } from 'vue';
import { fakeBridge } from '@bridge/fake';
import { FileNode } from '@shared/model/fileNode';
import { kitPlugin } from '../plugin';
import ZvThumbList from './ZvThumbList.vue';

/**
 * Mounts a list of 200 files. happy-dom has no layout, so the size is given through the
 * prototype's getters, and it must be set before mounting, as must the bridge.
 */
function openList(width: number, itemWidth: number) {
  window.ZyvoJSBridge = fakeBridge({ platform: 'linux' }).bridge;
  vi.spyOn(HTMLElement.prototype, 'clientWidth', 'get').mockReturnValue(width);
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(600);
  const folder = new FileNode({ dir_key: 'folder', dir_name: '文件夹' });
  folder.addNodes(
    Array.from({ length: 200 }, (_, index) => {
      // The id equals the index, so the file at index 90 is the option whose `aria-posinset` is
      // 91.
      return new FileNode({ file_id: `${index}`, filename: `${index}.txt` });
    }),
  );
  const nodeList = folder.getKidNodes();
  const list = mount(ZvThumbList, {
    props: { nodeList, itemWidth, loadAll: async () => true },
    global: { plugins: [kitPlugin] },
    attachTo: document.body,
  });
  return { list, nodeList };
}

it('draws every tile once, though the one whose name is being typed is far away', async () => {
  const { list, nodeList } = openList(800, 144);
  const { element } = list.get('[role=listbox]');
  element.scrollTop = 3000;
  element.dispatchEvent(new Event('scroll'));
  nodeList[90]!.setSelected(true);
  nodeList[90]!.setRenaming(true);
  // Each width changes how many tiles fit in a row, and with it which files lie near the scroll
  // position. Tile 91 must be drawn at each of them, whether or not it belongs to the visible
  // stretch.
  for (const itemWidth of [100, 200, 80, 144]) {
    await list.setProps({ itemWidth });
    element.dispatchEvent(new Event('scroll'));
    await nextTick();
    const tiles = list.findAll('[role=option]').map((tile) => tile.attributes('aria-posinset'));
    expect(tiles).toContain('91');
    // A tile drawn both in its row and for its open name field would appear twice here, and the
    // set would be shorter than the list.
    expect(tiles).toEqual([...new Set(tiles)]);
  }
});

// The wished width is 147 in each case. Three such tiles need 441 px and don't fit in 436, so they
// shrink to 139 rather than leave a row of two. A list narrower than one tile still gets one.
it.each([
  { width: 608, perRow: 4, tile: 147 },
  { width: 436, perRow: 3, tile: 139 },
  { width: 100, perRow: 1, tile: 84 },
])('fills a list of $width px with $perRow tiles a row', async ({ width, perRow, tile }) => {
  const { list } = openList(width, 147);
  await nextTick();
  const tiles = list.findAll<HTMLElement>('[role=option]').map(({ element }) => element.style);
  // Tiles are placed by a transform, so those with a vertical offset of 0 make up the first row.
  expect(tiles.filter(({ transform }) => transform.endsWith(', 0px)'))).toHaveLength(perRow);
  expect(parseInt(tiles[0]!.width)).toBe(tile);
});
