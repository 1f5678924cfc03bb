// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { expect, it } from 'vitest';
import { nextTick, reactive } from 'vue';
import { FileNode } from '@shared/model/fileNode';
import { kitPlugin } from '../plugin';
import ZvPop from './ZvPop.vue';

it('follows a group that is no folder and changes its own list: selects, grows, closes', async () => {
  const items = reactive<object[]>([]) as FileNode[];
  // The group offers only these three methods, so whatever the pop calls on it must be among them.
  const group = { getKidNodes: () => items, getPicNum: () => 1, getVideoNum: () => 0 };
  const add = (id: string) => {
    const node = new FileNode({ file_id: id, filename: `${id}.jpg` });
    node.setParent(group as unknown as FileNode);
    items.push(node);
  };
  add('a');
  // With `teleport` stubbed the content is rendered in place, where the wrapper can find it.
  const pop = mount(ZvPop, {
    props: { node: group, picNum: 1, hasLoadDone: true, loadAll: async () => true },
    global: { plugins: [kitPlugin], stubs: { teleport: true } },
  });
  add('b');
  await nextTick();
  // Both `picNum` and `getPicNum` still say 1, so the 2 is counted from the list.
  expect(pop.text()).toContain('2张图片');
  await pop.get('[aria-label="选择 b.jpg"]').trigger('click');
  expect(pop.findAll('.image-pop-item.act')).toHaveLength(1);
  // An item whose parent is no folder must still answer these, with an empty key and `false`.
  expect([items[0]!.getPPdirKey(), items[0]!.isBelongTeam()]).toEqual(['', false]);
  items.length = 0;
  await nextTick();
  expect(pop.emitted('close')).toHaveLength(1);
});
