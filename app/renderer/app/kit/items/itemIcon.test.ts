/*
 * Checks that a folder with an inbox key shows as an inbox until that is closed, while a file with
 * the key keeps its type.
 */
import { expect, it } from 'vitest';
import { FileNode } from '@shared/model/fileNode';
import { itemIcon } from './itemIcon';

it.each([
  [{ dir_key: 'collecting', ext_info: { inbox_key: 'key' } }, 'inbox'],
  [{ dir_key: 'closed', ext_info: { inbox_key: 'key', is_user_close_inbox: true } }, 'file'],
  [{ file_id: 'handed in', filename: 'a.pdf', ext_info: { inbox_key: 'key' } }, 'pdf'],
])('shows %j as %s', (item, icon) => {
  expect(itemIcon(new FileNode(item), false)).toBe(icon);
});
