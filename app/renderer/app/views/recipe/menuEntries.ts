import type { FileNode } from '@shared/model/fileNode';
import { store } from '@core/store';
import type { Operations } from '@core/windowEvents';
import type { MenuEntry } from '@shared/ui';

/** An entry of the menu or toolbar of selected items: its method is an operation. */
export type ItemEntry = MenuEntry<keyof Operations>;

/** An entry that the view carries out itself. */
interface OwnEntry extends MenuEntry {
  run(selected: FileNode[]): void;
}

export type ViewEntry = ItemEntry | OwnEntry;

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

/** "PDF转Office文档" with the kinds of document that a PDF can become. */
export const pdfTransferEntry: ItemEntry = {
  name: 'PDF转Office文档',
  secItems: [
    { name: 'Word', method: 'pdfTransfer', payload: 'word' },
    { name: 'Excel', method: 'pdfTransfer', payload: 'excel' },
    { name: 'PPT', method: 'pdfTransfer', payload: 'ppt' },
  ],
};

/** Lets menus name each entry beside its condition. */
export function onlyShown<Entry extends MenuEntry = ItemEntry>(
  entries: readonly (NoInfer<Entry> | false)[],
): Entry[] {
  return entries.filter((entry) => entry !== false);
}
