/*
 * Decides which commands are offered for search hits, in the context menu, the toolbar and their
 * pop-up forms. The place is looked at first, since team and safebox have their own short lists;
 * in the drive a note among the hits narrows the choice further. menuItems and toolbarItems draw
 * what they need to know of the selection from factsOf, so both judge rights and file kinds alike.
 */
import { teamAuth } from '@shared/model/teamAuth';
import {
  commonToolbarItems,
  editEntry,
  notePopToolbar,
  onlyShown,
  type ItemEntry,
} from '../recipe';
import { SearchFileNode, type SearchNode } from './searchNodes';

/** Where the search runs. */
export type SearchPlace = 'team' | 'safebox' | 'drive';

const download: ItemEntry = { name: '下载', method: 'download' };
const share: ItemEntry = { name: '分享', method: 'share' };
const remove: ItemEntry = { name: '删除', method: 'remove' };
const location: ItemEntry = { name: '跳转到目录', method: 'location' };
const move: ItemEntry = { name: '移动到', method: 'move' };
const toGroup: ItemEntry = { name: '添加到共享组', method: 'add2sharedir' };
const toSafebox: ItemEntry = { name: '移入保险箱', method: 'move2safebox' };
const inbox: ItemEntry = { name: '收集文件', method: 'inbox' };
const inviteToEdit: ItemEntry = { name: '邀请好友编辑', method: 'shareEdit' };
/**
 * Taken by position: the cast promises download, share and remove in this order, and the compiler
 * does not notice if commonToolbarItems is rearranged.
 */
const [downloadButton, shareButton, removeButton] = commonToolbarItems as [
  ItemEntry,
  ItemEntry,
  ItemEntry,
];

/**
 * Conditions that fail leave false in the array, and onlyShown drops it. The order of the array is
 * the order of the menu.
 */
export function menuItems(place: SearchPlace, nodes: SearchNode[]): ItemEntry[] {
  const { isSingle, hasNote, file, mayDownload, mayDelete } = factsOf(nodes);
  if (place === 'team') {
    return onlyShown([
      mayDownload && download,
      isSingle && location,
      mayDownload && share,
      editEntry(file),
      mayDelete && remove,
    ]);
  }
  if (place === 'safebox') {
    return onlyShown([download, editEntry(file), isSingle && location, remove]);
  }
  // One note is enough: a note together with a file leaves only the removal, a note alone can also
  // be shared.
  if (hasNote) return onlyShown([isSingle && share, remove]);
  // Kept as a constant that includes the check for undefined, so TypeScript knows in the entries
  // below that file is set.
  const isFolder = file !== undefined && file.isDir();
  return onlyShown([
    download,
    share,
    editEntry(file),
    file !== undefined && file.isOfficeEditDoc() && inviteToEdit,
    isSingle && location,
    isFolder && inbox,
    isFolder &&
      file.isInboxDir() &&
      !file.isInboxClose() && { name: '关闭收集', method: 'closeInbox' },
    move,
    toGroup,
    { ...toSafebox, split: true },
    remove,
  ]);
}

export function toolbarItems(place: SearchPlace, nodes: SearchNode[]): ItemEntry[] {
  const { isSingle, hasNote, file, mayDownload, mayDelete } = factsOf(nodes);
  if (place === 'team') {
    const buttons = onlyShown([
      mayDownload && downloadButton,
      mayDownload && shareButton,
      mayDelete && removeButton,
    ]);
    // With all three buttons shown the location moves to the overflow; a single folder that may
    // not be deleted has two, and the location stays on the bar.
    const more = buttons.length > 2;
    return onlyShown([...buttons, isSingle && { ...location, icon: 'location', more }]);
  }
  if (place === 'safebox') {
    return onlyShown([downloadButton, isSingle && { ...location, icon: 'location' }, removeButton]);
  }
  if (hasNote) return onlyShown([isSingle && shareButton, removeButton]);
  const others = onlyShown([
    editEntry(file),
    file !== undefined && file.isOfficeEditDoc() && inviteToEdit,
    file !== undefined && file.isDir() && inbox,
    isSingle && location,
    move,
    toGroup,
    toSafebox,
  ]);
  // The common buttons stay on the bar, and everything else goes to the overflow.
  return [...commonToolbarItems, ...others.map(inOverflow)];
}

export function popMenu(place: SearchPlace): ItemEntry[] {
  return place === 'safebox' ? [download, remove] : [download, share, toGroup, toSafebox, remove];
}

export function popToolbar(place: SearchPlace, isNote: boolean): ItemEntry[] {
  // Asked before isNote, so in the safebox a note gets the same two buttons as a file.
  if (place === 'safebox') return [downloadButton, removeButton];
  if (isNote) return notePopToolbar;
  return [
    ...commonToolbarItems,
    ...[{ ...toGroup, name: '添加到公共组' }, toSafebox].map(inOverflow),
  ];
}

function inOverflow(entry: ItemEntry): ItemEntry {
  // A copy, because menuItems uses the same entry objects without the mark.
  return { ...entry, more: true };
}

function factsOf(nodes: SearchNode[]) {
  const isSingle = nodes.length === 1;
  // A higher number means fewer rights, so the maximum is the weakest right in the selection, and
  // one restricted folder limits the whole of it. An empty selection gives 0.
  const level = nodes.reduce((least, node) => Math.max(least, teamLevelOf(node)), 0);
  return {
    isSingle,
    hasNote: nodes.some((node) => node.isNote()),
    file: isSingle && nodes[0] instanceof SearchFileNode ? nodes[0] : undefined,
    mayDownload: level <= teamAuth.DOWNLOAD,
    mayDelete: level <= teamAuth.DELETE,
  };
}

/** A folder that tells no level may at least be read, since it was found. */
function teamLevelOf(node: SearchNode): number {
  // Only folders are asked for a level of their own; files and notes count as TEAM_MANAGE.
  if (!(node instanceof SearchFileNode && node.isDir())) return teamAuth.TEAM_MANAGE;
  return node.getTeamInfo()?.auth_level ?? teamAuth.READ;
}
