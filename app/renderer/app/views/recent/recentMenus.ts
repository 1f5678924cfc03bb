/*
 * Builds the context menu and the toolbar for the activities selected in the recent view, and the
 * fixed entries for a group's pop. Both builders first reduce the selection to one kind; mixed,
 * share and note selections get short lists of their own. For files they then look for the one
 * selected item, whose type decides on the further entries. An entry names its action by `method`,
 * so a renamed method has to be changed here as well.
 */
import type { FileNode } from '@shared/model/fileNode';
import type { MenuEntry } from '@shared/ui';
import {
  commonToolbarItems,
  editEntry,
  onlyShown,
  pdfTransferEntry,
  type ItemEntry,
} from '../recipe';
import type { FeedNode } from './feedNode';

/**
 * Kept without an icon for the menus and the folded part of the toolbar; `hideButton` adds the
 * icon for the places where it stands as a button.
 */
const hide: MenuEntry = { name: '隐藏', method: 'hideFeed' };
const inviteToEdit: ItemEntry = { name: '邀请好友编辑', method: 'shareEdit' };
const hideButton: MenuEntry = { ...hide, icon: 'hide' };

export function menuItems(feeds: FeedNode[]): MenuEntry[] {
  const kind = kindOf(feeds);
  if (kind === 'mixed') return [hide];
  if (kind === 'share') return [{ name: '复制分享链接', method: 'copyShare' }, hide];
  if (kind === 'note') {
    return [{ name: '分享', method: 'share' }, { name: '删除', method: 'remove' }, hide];
  }
  // Undefined for several files and for a group, so that each entry guarded by `isOneItem` drops
  // out: a group of two PDFs gets neither preview nor rename.
  const item = selectedItem(feeds);
  const isOneItem = item !== undefined;
  const isFolder = isOneItem && item.isDir();
  return [
    ...onlyShown([
      { name: '下载', method: 'download' },
      { name: '分享', method: 'share', split: true },
      isOneItem && item.isPreviewDoc() && { name: '预览', method: 'preview' },
      isOneItem && item.isPdf() && pdfTransferEntry,
      editEntry(item),
      isOneItem && item.isOfficeEditDoc() && inviteToEdit,
      isFolder && { name: '收集文件', method: 'inbox' },
      isFolder &&
        item.isInboxDir() &&
        !item.isInboxClose() && { name: '关闭收集', method: 'closeInbox' },
      isOneItem && { name: '跳转到目录', method: 'location' },
      { name: '添加到共享组', method: 'add2sharedir' },
      { name: '移入保险箱', method: 'move2safebox' },
    ]),
    { ...hide, split: true },
    ...onlyShown([
      { name: '删除', method: 'remove' },
      isOneItem && { name: '重命名', method: 'rename' },
    ]),
  ];
}

export function toolbarItems(feeds: FeedNode[]): MenuEntry[] {
  const kind = kindOf(feeds);
  if (kind === 'mixed') return [hideButton];
  if (kind === 'share')
    return [{ name: '复制链接', icon: 'copy', method: 'copyShare' }, hideButton];
  // Leaves out the first common button by its position, so the order of `commonToolbarItems`
  // matters here.
  if (kind === 'note') return [...commonToolbarItems.slice(1), hideButton];
  const item = selectedItem(feeds);
  const isOneItem = item !== undefined;
  const others = onlyShown([
    editEntry(item),
    isOneItem && item.isOfficeEditDoc() && inviteToEdit,
    isOneItem && item.isDir() && { name: '收集文件', method: 'inbox' },
    isOneItem && { name: '跳转到目录', method: 'location' },
    isOneItem && { name: '重命名', method: 'rename' },
    { name: '添加到共享组', method: 'add2sharedir' },
    { name: '移入保险箱', method: 'move2safebox' },
  ]);
  // Marks copies, because `hide` and `inviteToEdit` are shared with the context menu and must not
  // carry `more` there.
  return [...commonToolbarItems, ...[...others, hide].map((entry) => ({ ...entry, more: true }))];
}

/** For the items inside the pop of a group. */
export const popMenu: ItemEntry[] = [
  { name: '下载', method: 'download' },
  { name: '分享', method: 'share' },
  { name: '添加到共享组', method: 'add2sharedir' },
  { name: '移入保险箱', method: 'move2safebox', split: true },
  { name: '删除', method: 'remove' },
];

export const popToolbar: ItemEntry[] = [
  ...commonToolbarItems,
  { name: '添加到共享组', method: 'add2sharedir', more: true },
  { name: '移入保险箱', method: 'move2safebox', more: true },
];

/** Several activities are acted on together only when each is one item of the drive. */
function kindOf(feeds: FeedNode[]): 'mixed' | 'share' | 'note' | 'file' {
  // Two single files make 'file', but a group or a link among several makes 'mixed'. A group
  // selected alone is still 'file', and so is an empty selection.
  if (feeds.length > 1) {
    return feeds.every((feed) => feed.isFile() && !feed.isGroup()) ? 'file' : 'mixed';
  }
  if (feeds[0]?.isShare()) return 'share';
  return feeds[0]?.isNote() ? 'note' : 'file';
}

/** The item, where the selection is exactly one. */
function selectedItem([feed, another]: FeedNode[]): FileNode | undefined {
  // An empty selection also ends as undefined, since the optional chain stops before the index.
  return another || feed?.isGroup() ? undefined : feed?.getKidFiles()[0];
}
