/*
 * Builds the context menu and the toolbar for the selected team items. rightsOn reduces the
 * selection to one level, against which both lists test their entries; what isn't allowed becomes
 * false and is dropped by onlyShown. Renaming and managing permissions need a single item.
 */
import type { FileNode } from '@shared/model/fileNode';
import { teamAuth, type TeamRight } from '@shared/model/teamAuth';
import { commonToolbarItems, editEntry, onlyShown, type ViewEntry } from '../recipe';

type ManageAuth = (folder: FileNode) => void;

/** What may be done with the selected items: what holds for each of them. */
export function menuItems(selected: FileNode[], manageAuth: ManageAuth): ViewEntry[] {
  const item = selected.length === 1 ? selected[0] : undefined;
  const may = rightsOn(selected);
  return onlyShown<ViewEntry>([
    ...permissionEntry(item, manageAuth),
    may('DOWNLOAD') && { name: '下载', method: 'download' },
    may('DOWNLOAD') && { name: '分享', method: 'share' },
    editEntry(item),
    may('COPY_MOVE') && { name: '移动到', method: 'move', split: !item },
    item !== undefined && may('MODIFY') && { name: '重命名', method: 'rename', split: true },
    may('DELETE') && { name: '删除', method: 'remove' },
  ]);
}

export function toolbarItems(selected: FileNode[], manageAuth: ManageAuth): ViewEntry[] {
  const item = selected.length === 1 ? selected[0] : undefined;
  const may = rightsOn(selected);
  const [download, share, remove] = commonToolbarItems;
  return onlyShown<ViewEntry>([
    may('DOWNLOAD') && download!,
    may('DOWNLOAD') && share!,
    may('DELETE') && remove!,
    may('COPY_MOVE') && { name: '移动到', icon: 'move', method: 'move' },
    item !== undefined && may('MODIFY') && { name: '重命名', icon: 'edit', method: 'rename' },
    ...permissionEntry(item, manageAuth),
  ]).map((entry, place) => ({ ...entry, more: place >= 3 }));
}

function permissionEntry(item: FileNode | undefined, manageAuth: ManageAuth): ViewEntry[] {
  if (!item?.isDir() || !item.hasTeamAuth('DIR_MANAGE')) return [];
  return [{ name: '权限管理', method: 'auth', run: () => manageAuth(item) }];
}

function rightsOn(selected: FileNode[]): (right: TeamRight) => boolean {
  // Higher numbers allow less, so the maximum is the weakest level: 30 and 60 give 60. An item
  // without a level counts as Infinity, which fails the comparison with each finite right.
  const level = Math.max(...selected.map((node) => node.getTeamInfo()?.auth_level ?? Infinity));
  return (right) => level <= teamAuth[right];
}
