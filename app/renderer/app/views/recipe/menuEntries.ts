import type { FileNode } from '@shared/model/fileNode';
import { store } from '@core/store';
import type { Operations } from '@core/windowEvents';
import type { MenuEntry } from '@shared/ui';

/** An entry of the menu or toolbar of selected items: its method is an operation. */
export type ItemEntry = MenuEntry<keyof Operations>;

/** "下载" in an item menu; large selections and folders show that they are fetched fast. */
export function downloadEntry(selected: readonly FileNode[]): ItemEntry {
  const size = selected.reduce((sum, node) => sum + node.getSize(), 0);
  const isLarge = size > store.state.control.novipMaxDownloadSize;
  const badge = { subIcon: 'turbo', subName: '极速' };
  const entry: ItemEntry = { name: '下载', method: 'download' };
  return isLarge || selected.some((node) => node.isDir()) ? { ...entry, ...badge } : entry;
}

/** The buttons that every toolbar of files begins with. */
export const commonToolbarItems: readonly ItemEntry[] = [
  { name: '下载', icon: 'download', method: 'download' },
  { name: '分享', icon: 'share', method: 'share' },
  { name: '删除', icon: 'trash', method: 'remove' },
];

/** Lets menus name each entry beside its condition. */
export function onlyShown(entries: readonly (ItemEntry | false)[]): ItemEntry[] {
  return entries.filter((entry) => entry !== false);
}
