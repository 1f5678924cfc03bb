import type { FileNode } from '@shared/model/fileNode';
import { commonToolbarItems, onlyShown, type ViewEntry } from './menuEntries';

/** Where the menus of one library differ from those of the others. */
export interface LibraryEntries {
  /** Stands for the plain "下载" in the menu. */
  download?: ViewEntry;
  /** What only this library offers. */
  own?: (ViewEntry | false)[];
  /** False where no names are shown. */
  canRename?: boolean;
}

/** The menu of the selected files of a library. */
export function libraryMenuItems(selected: FileNode[], entries: LibraryEntries = {}): ViewEntry[] {
  const { download = { name: '下载', method: 'download' }, own = [], canRename = true } = entries;
  const isSingle = selected.length === 1;
  const hasRename = isSingle && canRename;
  return onlyShown<ViewEntry>([
    download,
    { name: '分享', method: 'share', split: true },
    ...own,
    isSingle && { name: '跳转到目录', method: 'location' },
    { name: '添加到共享组', method: 'add2sharedir' },
    { name: '移入保险箱', method: 'move2safebox', split: true },
    { name: '删除', method: 'remove', split: !hasRename },
    hasRename && { name: '重命名', method: 'rename', split: true },
    { name: '详细信息', method: 'fileInfo' },
  ]);
}

/** The toolbar for the selected files of a library. */
export function libraryToolbarItems(
  selected: FileNode[],
  { own = [], canRename = true }: LibraryEntries = {},
): ViewEntry[] {
  const isSingle = selected.length === 1;
  const overflow = onlyShown<ViewEntry>([
    isSingle && { name: '跳转到目录', method: 'location' },
    isSingle && canRename && { name: '重命名', method: 'rename' },
    ...own,
    { name: '添加到共享组', method: 'add2sharedir' },
    { name: '移入保险箱', method: 'move2safebox' },
  ]);
  return [
    ...commonToolbarItems,
    ...overflow.map((entry) => ({ ...entry, more: true, split: false })),
  ];
}
