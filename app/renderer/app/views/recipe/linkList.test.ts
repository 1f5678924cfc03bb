// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { expect, it } from 'vitest';
import { kitPlugin } from '@kit';
import { ShareLinkNode } from '@shared/model/shareLinkNode';
import LinkList from './LinkList.vue';

it('ticks the link that was pressed, though the list has come anew meanwhile', async () => {
  const links = ['new', 'a', 'b'].map((share_key) => new ShareLinkNode({ share_key }));
  const loadAll = async () => true;
  const list = mount(LinkList, {
    props: {
      nodeList: links.slice(1),
      columns: [],
      selectable: true,
      loadDone: true,
      loadAll,
      hasFailed: false,
    },
    global: { plugins: [kitPlugin] },
    attachTo: document.body,
  });
  // This holds the element, not the link: it is the row of a, the first of the two links given.
  const row = list.findAll('[role=option]')[0]!;
  await row.trigger('mousedown');
  // Puts a new link above a between press and click. If rows were matched to links by position,
  // the click would tick the new one.
  await list.setProps({ nodeList: links });
  await row.get('.item-check').trigger('click', { detail: 1 });
  expect(links.map((link) => link.isSelected())).toEqual([false, true, false]);
  // A click on the row itself opens a; the one on its check before must not have emitted
  // `itemClick`, as exactly one is expected.
  await row.trigger('click', { detail: 1 });
  expect(list.emitted('itemClick')).toEqual([[links[1]]]);
  list.unmount();
});
