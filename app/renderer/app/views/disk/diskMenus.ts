/*
 * Builds the entries of the context menu and of the toolbar for what is selected on the drive.
 * Both builders reduce the selection to one item, if it is just one, and to whether it may be
 * moved, then list their entries in display order. An entry whose condition fails leaves a falsy
 * value in the list, and the list goes through onlyShown to become plain entries.
 */
import type { FileNode } from '@shared/model/fileNode';
import { store } from '@core/store';
import {
  commonToolbarItems,
  downloadEntry,
  editEntry,
  onlyShown,
  pdfTransferEntry,
  type ItemEntry,
} from '../recipe';

/** The menu of the selected items. */
export function menuItems(selected: FileNode[]): ItemEntry[] {
  // With none or several selected this is undefined, so the entries below that depend on a single
  // item drop out.
  const item = selected.length === 1 ? selected[0] : undefined;
  const isMovable = canMove(selected);
  // A folder whose collecting has already been closed gives false here, so it can't be closed
  // twice.
  const isInbox = item?.isDir() && item.isInboxDir() && !item.isInboxClose();
  return onlyShown([
    downloadEntry(selected),
    { name: '分享', method: 'share', split: true },
    Boolean(item?.isPdf()) && pdfTransferEntry,
    Boolean(item?.isCompress()) && { name: '解压到所在目录', method: 'decompress', split: true },
    Boolean(item?.isPreviewDoc()) && { name: '预览', method: 'preview' },
    editEntry(item),
    { name: '复制', method: 'copy' },
    isMovable && { name: '剪切', method: 'cut' },
    isMovable && { name: '移动到', method: 'move' },
    Boolean(item?.isDir()) && { name: '收集文件', method: 'inbox' },
    Boolean(isInbox) && { name: '关闭收集', method: 'closeInbox' },
    { name: '添加到共享组', method: 'add2sharedir' },
    isMovable && { name: '移入保险箱', method: 'move2safebox', split: !item?.isCompress() },
    ...copyToTeam(),
    { name: '删除', method: 'remove', split: true },
    Boolean(item) && { name: '重命名', method: 'rename' },
    { name: '详细信息', method: 'fileInfo' },
  ]);
}

export function toolbarItems(selected: FileNode[]): ItemEntry[] {
  const item = selected.length === 1 ? selected[0] : undefined;
  const isMovable = canMove(selected);
  // These entries depend on the selection and follow the common ones, each marked with more.
  const overflow = onlyShown([
    Boolean(item?.isPreviewDoc()) && { name: '预览', method: 'preview' },
    Boolean(item?.isDir()) && { name: '收集文件', method: 'inbox' },
    isMovable && { name: '移动到', method: 'move' },
    ...copyToTeam(),
    Boolean(item) && { name: '重命名', method: 'rename' },
    { name: '添加到共享组', method: 'add2sharedir' },
    isMovable && { name: '移入保险箱', method: 'move2safebox' },
    Boolean(item?.isCompress()) && { name: '解压到所在目录', method: 'decompress' },
  ]);
  // Each entry is copied before it gets the flag, so entry objects used elsewhere stay as they
  // are.
  return [...commonToolbarItems, ...overflow.map((entry) => ({ ...entry, more: true }))];
}

/** What is being edited on this computer stays where it is until that has ended. */
function canMove(selected: FileNode[]): boolean {
  // One downloading node holds back the whole selection, while an empty selection counts as
  // movable.
  return !selected.some((node) => node.isDownloading());
}

function copyToTeam(): ItemEntry[] {
  const teams = store.state.team?.teamList ?? [];
  // An empty array lets the callers spread the result without a check. Two teams give one entry
  // with two secItems, each carrying its team as payload.
  if (teams.length === 0) return [];
  const secItems = teams.map((team): ItemEntry => ({
    name: team.getName(),
    method: 'copyToTeam',
    payload: team,
  }));
  return [{ name: '复制到', secItems }];
}
