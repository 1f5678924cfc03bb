// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { expect, it } from 'vitest';
import { FileNode } from '@shared/model/fileNode';
import ItemNameField from './ItemNameField.vue';

it('leaves out the blanks that came along with a pasted name, which would hide its type', () => {
  const fileNode = new FileNode({ file_id: 'a', filename: 'a.txt', renaming: true });
  const place = mount(ItemNameField, { props: { fileNode }, attachTo: document.body });
  const field = document.querySelector('input')!;
  // U+3000 is the wide blank of Chinese text. Left at the end, it would make the type `txt` plus a
  // blank.
  field.value = ' report.txt\u3000';
  field.dispatchEvent(new Event('input'));
  // Both halves of the key are sent, since a name is confirmed by a press that began in the field.
  for (const phase of ['keydown', 'keyup']) {
    field.dispatchEvent(new KeyboardEvent(phase, { key: 'Enter' }));
  }
  expect(fileNode.getTempname()).toBe('report.txt');
  place.unmount();
});
