// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { expect, it } from 'vitest';
import { kitPlugin } from '@kit';
import { FileNode } from '@shared/model/fileNode';
import ZvChooseContent from './ZvChooseContent.vue';

// The first click opens the folder, so a file then lies under the pointer and gets the second
// click of the same double click.
it('takes the second half of a double click on a folder for none of its files', async () => {
  const [top, folder] = ['top', 'folder'].map((name) => {
    return new FileNode({ dir_key: name, dir_name: name });
  }) as [FileNode, FileNode];
  top.addNodes([folder]);
  folder.addNodes([new FileNode({ file_id: 'a', filename: 'a.txt' })]);
  const content = mount(ZvChooseContent, {
    props: {
      rootNode: top,
      curNode: top,
      hasFailed: false,
      loadAll: async () => true,
      onOpenDirNode: (curNode) => content.setProps({ curNode }),
    },
    global: { plugins: [kitPlugin] },
    attachTo: document.body,
  });
  // The option is looked up anew for each event, since the list changes in between. `detail` is
  // the browser's count of clicks in a row, 2 for the second half of a double click.
  const click = async (detail: number) => {
    await content.get('[role=option]').trigger('mousedown');
    await content.get('[role=option]').trigger('click', { detail });
  };
  await click(1);
  expect(content.get('[role=option]').text()).toBe('a.txt');
  await click(2);
  expect(folder.getSelectedKids()).toEqual([]);
  // A single click on the same file does select it, so the count alone made the difference.
  await click(1);
  expect(folder.getSelectedKids()).toEqual(folder.getKidNodes());
  content.unmount();
});
