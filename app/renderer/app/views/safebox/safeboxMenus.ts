/*
 * Builds the safebox's context menu and toolbar from the selection. Entries that do not fit it
 * come as false or undefined, and `onlyShown` leaves them out.
 */
import type { FileNode } from '@shared/model/fileNode';
import { editEntry, onlyShown, pdfTransferEntry, type ItemEntry } from '../recipe';

export function menuItems(selected: FileNode[]): ItemEntry[] {
  // Undefined for several items as for none. The rename entry then drops out, and the delete entry
  // carries the `split` flag in its place.
  const item = selected.length === 1 ? selected[0] : undefined;
  return onlyShown([
    { name: '下载', method: 'download', split: true },
    editEntry(item),
    Boolean(item?.isPdf()) && pdfTransferEntry,
    { name: '移动到', method: 'move' },
    { name: '移出保险箱', method: 'moveOutSafebox', split: true },
    { name: '删除', method: 'remove', split: !item },
    Boolean(item) && { name: '重命名', method: 'rename', split: true },
    { name: '详细信息', method: 'fileInfo' },
  ]);
}

export function toolbarItems(selected: FileNode[]): ItemEntry[] {
  return onlyShown([
    { name: '下载', icon: 'download', method: 'download' },
    { name: '删除', icon: 'trash', method: 'remove' },
    { name: '移动到', icon: 'move', method: 'move' },
    selected.length === 1 && { name: '重命名', method: 'rename', more: true },
    { name: '移出保险箱', method: 'moveOutSafebox', more: true },
  ]);
}
