// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { beforeEach, expect, it } from 'vitest';
import { nextTick } from 'vue';
import { FileNode } from '@shared/model/fileNode';
import ZvTree from './ZvTree.vue';

/**
 * Both folders are made anew before each test. `mountTree` reads `root` when it is called, so it
 * belongs inside a test.
 */
let root: FileNode;
let work: FileNode;

const folder = (id: string, more = {}) => new FileNode({ dir_key: id, dir_name: id, ...more });
const mountTree = (props = {}) =>
  mount(ZvTree, { props: { rootNode: root, ...props }, attachTo: document.body });
const texts = (tree: ReturnType<typeof mountTree>) =>
  tree.findAll('.zv-tree-row').map((row) => row.text());

beforeEach(() => {
  root = folder('root');
  work = folder('work');
});

it('chooses a clicked folder, then asks for its children unless they are there', async () => {
  const tree = mountTree();
  // Mounting alone chooses the top folder and asks for its children, once each.
  expect([tree.emitted('chooseDir'), tree.emitted('expandDir')]).toEqual([[[root]], [[root]]]);
  root.addNode(work);
  // Marking the children as loaded is what keeps the tree from asking for them again when the
  // folder is reopened below.
  root.setLoadDone(true);
  await nextTick();
  expect(texts(tree)).toEqual(['root', 'work']);

  const row = tree.findAll('.zv-tree-row')[0]!;
  // This click closes the open folder, and the next opens it again. Both count as a choice, which
  // makes three with the one at mounting, while `expandDir` stays at one.
  await row.trigger('click');
  expect(texts(tree)).toEqual(['root']);
  await row.trigger('click');
  expect(tree.emitted('chooseDir')).toHaveLength(3);
  expect(tree.emitted('expandDir')).toHaveLength(1);
});

it('hides the top folder and chooses its first folder instead', async () => {
  const tree = mountTree({ noRoot: true });
  root.addNodes([work, folder('second')]);
  await nextTick();
  expect(texts(tree)).toEqual(['work', 'second']);
  // At mounting there is no folder below the top one yet, so the top folder itself is chosen;
  // `work` follows as soon as it arrives.
  expect(tree.emitted('chooseDir')).toEqual([[root], [work]]);
});

it('tells a new folder its name once, with the folder in which it stands', async () => {
  root.addNode(work);
  const tree = mountTree();
  // A second tree comes and goes, which must not disturb the first.
  mountTree().unmount();
  const temporary = folder('__temp__', { tempcreate: true, renaming: true });
  // `work` hasn't been opened by a click. The tree has to open it for the new folder, or there
  // would be no input to find.
  work.unshiftNode(temporary);
  await nextTick();

  const field = tree.get('input');
  // As when another window gets the keyboard.
  await field.trigger('blur');
  await field.setValue('');
  await field.trigger('keydown', { key: 'Enter' });
  // Leaving the field after Enter would accept the name a second time; the single event below
  // shows that it doesn't.
  field.element.blur();
  expect(tree.emitted('createDir')).toEqual([['', work, temporary]]);
});

it('takes a refused name back: Enter tells it again, and Esc gives it up', async () => {
  const tree = mountTree();
  const temporary = folder('__temp__', { tempcreate: true, renaming: true });
  root.unshiftNode(temporary);
  await nextTick();

  // The input is looked up at each key, because it may be drawn anew after a refusal. The lookup
  // throws if the field hasn't come back.
  const press = (key: string) => tree.get('input').trigger('keydown', { key });
  for (const key of ['Enter', 'Enter', 'Escape']) {
    await press(key);
    temporary.refuseName('新建文件夹');
    await nextTick();
  }
  const names = tree.emitted('createDir')!.map(([name]) => name);
  // The first Enter already sends the suggested name, not the folder's own `__temp__`. Escape
  // sends an empty name, which stands for giving up.
  expect(names).toEqual(['新建文件夹', '新建文件夹', '']);
});
