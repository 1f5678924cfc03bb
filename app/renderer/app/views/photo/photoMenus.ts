/*
 * Builds the entries for the photo view's menu, its toolbar and the menu of a group's tile. Menu
 * and toolbar hand the same group entries to the shared library builders, and those entries exist
 * only while the store shows the pictures of one group. Setting a cover goes through the store,
 * changing the group through a dialog.
 */
import type { FileNode } from '@shared/model/fileNode';
import { openDialog, type MenuEntry } from '@shared/ui';
import { store } from '@core/store';
import { libraryMenuItems, libraryToolbarItems, onlyShown, type ViewEntry } from '../recipe';
import { FIXED_GROUP, type PicGroup } from './photoState';
import ZvChangeGroupDialog from './ZvChangeGroupDialog.vue';

export function menuItems(selected: FileNode[]): ViewEntry[] {
  return libraryMenuItems(selected, { own: entriesInGroup(selected) });
}

export function toolbarItems(selected: FileNode[]): ViewEntry[] {
  return libraryToolbarItems(selected, { own: entriesInGroup(selected) });
}

export type GroupMethod = 'rename' | 'setCover' | 'remove';

/** The menu of a group's tile. */
export function groupMenuItems({ group_id, total_count }: PicGroup): MenuEntry<GroupMethod>[] {
  // The fixed group with 5 pictures keeps only the cover entry; with 0 pictures all three
  // conditions are false.
  const isOwn = group_id !== FIXED_GROUP;
  return onlyShown<MenuEntry<GroupMethod>>([
    isOwn && { name: '重命名', method: 'rename' },
    total_count > 0 && { name: '更改封面', method: 'setCover' },
    isOwn && { name: '删除', method: 'remove' },
  ]);
}

function entriesInGroup(selected: FileNode[]): (ViewEntry | false)[] {
  // Without a registered photo module the state is undefined, which gives no entries either.
  if (store.state.photo?.cate !== 'group') return [];
  return [
    selected.length === 1 && { name: '设置为封面', method: 'setCover', run: setCover },
    { name: '更改分组', method: 'changeGroup', run: changeGroup, split: true },
  ];
}

function setCover([picture]: FileNode[]): void {
  // An empty selection leaves `picture` undefined, and then nothing is dispatched.
  if (picture) void store.dispatch('photo/setCover', picture);
}

function changeGroup(selectedList: FileNode[]): void {
  openDialog(ZvChangeGroupDialog, (finish) => ({ selectedList, onClose: finish }));
}
