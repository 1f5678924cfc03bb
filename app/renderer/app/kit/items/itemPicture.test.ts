// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { expect, it } from 'vitest';
import { nextTick } from 'vue';
import { FileNode } from '@shared/model/fileNode';
import ZvItemPicture from './ZvItemPicture.vue';

const photo = (thumb_url: string) =>
  new FileNode({ file_id: 'a', filename: 'a.jpg', ext_info: { thumb_url, https_url: thumb_url } });

it('shows the picture of a new address, though the old one fails late, and a failed one once the service is back', async () => {
  const node = photo('http://former.test/a');
  const picture = mount(ZvItemPicture, { props: { node } });
  const former = picture.get('img');
  node.update(photo('http://now.test/a'));
  await nextTick();
  // This element still has the former address as its `src`. That differs from the present address,
  // so `fail` returns before it marks anything as failed.
  await former.trigger('error');
  expect(picture.get('img').attributes('src')).toContain('now.test');
  await picture.get('img').trigger('error');
  expect(picture.find('img').exists()).toBe(false);
  // The failure left a listener for one `online` event, which resets `failed`; the address itself
  // is the same, so no change of it would do that.
  window.dispatchEvent(new Event('online'));
  await nextTick();
  expect(picture.find('img').exists()).toBe(true);
});
