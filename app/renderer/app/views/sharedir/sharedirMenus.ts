/*
 * Builds the entries for shared groups and for the items inside them. A group offers disbanding to
 * its creator and quitting to everybody else. What can be done with items depends on how many are
 * selected and on whether mayChange holds for all of them.
 */
import { store } from '@core/store';
import type { FileNode } from '@shared/model/fileNode';
import type { ShareDirNode } from '@shared/model/shareDirNode';
import { mayChange } from '@operations/localEdit/canEdit';
import { editEntry, onlyShown, type ItemEntry } from '../recipe';

export type GroupAction = 'share' | 'disband' | 'quit';

/**
 * A group without a create user compares undefined with a number, which is never equal, so it
 * offers quitting.
 */
export function groupMenuItems(group: ShareDirNode): { name: string; method: GroupAction }[] {
  return [
    { name: '邀请好友', method: 'share' },
    group.getCreateUser()?.uin === Number(store.state.userInfo.uin)
      ? { name: '解散', method: 'disband' }
      : { name: '退出', method: 'quit' },
  ];
}

/** The menu of the selected items. */
export function menuItems(selected: FileNode[]): ItemEntry[] {
  // One item that the user may not change is enough to take away renaming and deleting for the
  // whole selection.
  const isOwn = selected.every(mayChange);
  return onlyShown([
    { name: '下载', method: 'download', split: true },
    selected.length === 1 && editEntry(selected[0]),
    { name: '保存到Zyvo', method: 'store2zyvo' },
    isOwn && selected.length === 1 && { name: '重命名', method: 'rename', split: true },
    isOwn && { name: '删除', method: 'remove' },
  ]);
}

export function toolbarItems(selected: FileNode[]): ItemEntry[] {
  // As in the menu, the conditions below yield false for an entry that doesn't apply, and
  // onlyShown gets those along with the rest.
  const isOwn = selected.every(mayChange);
  return onlyShown([
    { name: '下载', icon: 'download', method: 'download' },
    { name: '保存到Zyvo', icon: 'storage', method: 'store2zyvo' },
    isOwn && { name: '删除', icon: 'trash', method: 'remove' },
    isOwn && selected.length === 1 && { name: '重命名', method: 'rename', more: true },
  ]);
}
