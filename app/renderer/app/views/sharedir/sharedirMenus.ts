import { store } from '@core/store';
import type { FileNode } from '@shared/model/fileNode';
import { groupOf, type ShareDirNode } from '@shared/model/shareDirNode';
import { localEditEntry, onlyShown, type ItemEntry, type ViewEntry } from '../recipe';

export type GroupAction = 'share' | 'disband' | 'quit';

export function groupMenuItems(group: ShareDirNode): { name: string; method: GroupAction }[] {
  return [
    { name: '邀请好友', method: 'share' },
    isUser(group.getCreateUser()?.uin)
      ? { name: '解散', method: 'disband' }
      : { name: '退出', method: 'quit' },
  ];
}

/** The menu of the selected items. */
export function menuItems(selected: FileNode[]): ViewEntry[] {
  const isOwn = selected.every(mayChange);
  return onlyShown<ViewEntry>([
    { name: '下载', method: 'download', split: true },
    isOwn && selected.length === 1 && localEditEntry(selected[0]),
    { name: '保存到Zyvo', method: 'store2zyvo' },
    isOwn && selected.length === 1 && { name: '重命名', method: 'rename', split: true },
    isOwn && { name: '删除', method: 'remove' },
  ]);
}

export function toolbarItems(selected: FileNode[]): ItemEntry[] {
  const isOwn = selected.every(mayChange);
  return onlyShown([
    { name: '下载', icon: 'download', method: 'download' },
    { name: '保存到Zyvo', icon: 'storage', method: 'store2zyvo' },
    isOwn && { name: '删除', icon: 'trash', method: 'remove' },
    isOwn && selected.length === 1 && { name: '重命名', method: 'rename', more: true },
  ]);
}

/** A group's owner may rename and delete all in it, another member what is theirs. */
function mayChange(item: FileNode): boolean {
  return isUser(groupOf(item)?.getOwnerUin()) || isUser(item.getOwnerUin());
}

function isUser(uin: number | undefined): boolean {
  return uin === Number(store.state.userInfo.uin);
}
