/*
 * Builds the menu and toolbar entries for the selected audio files; entries that need exactly one
 * file become `false` otherwise and go through `onlyShown`.
 */
import type { FileNode } from '@shared/model/fileNode';
import { commonToolbarItems, downloadEntry, onlyShown, type ItemEntry } from '../recipe';

export function menuItems(selected: FileNode[]): ItemEntry[] {
  const isSingle = selected.length === 1;
  // `split` moves with the selection: for one file 'rename' carries it, for two 'rename' is absent
  // and 'remove' carries it instead.
  return onlyShown([
    downloadEntry(selected),
    { name: '分享', method: 'share', split: true },
    isSingle && { name: '跳转到目录', method: 'location' },
    { name: '添加到共享组', method: 'add2sharedir' },
    { name: '移入保险箱', method: 'move2safebox', split: true },
    { name: '删除', method: 'remove', split: !isSingle },
    isSingle && { name: '重命名', method: 'rename', split: true },
    { name: '详细信息', method: 'fileInfo' },
  ]);
}

export function toolbarItems(selected: FileNode[]): ItemEntry[] {
  // An empty selection counts like several: 0 is not 1, so 'location' and 'rename' drop out.
  const isSingle = selected.length === 1;
  return onlyShown([
    ...commonToolbarItems,
    isSingle && { name: '跳转到目录', method: 'location', more: true },
    isSingle && { name: '重命名', method: 'rename', more: true },
    { name: '添加到共享组', method: 'add2sharedir', more: true },
    { name: '移入保险箱', method: 'move2safebox', more: true },
  ]);
}
