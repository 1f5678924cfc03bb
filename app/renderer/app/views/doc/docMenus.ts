/*
 * Builds the context menu and the toolbar for selected documents, leaving out the download as soon
 * as one online document is among them.
 */
import type { FileNode } from '@shared/model/fileNode';
import {
  editEntry,
  libraryToolbarItems,
  onlyShown,
  pdfTransferEntry,
  type ViewEntry,
} from '../recipe';

/** The menu of the selected documents. An online document has no file to fetch. */
export function menuItems(selected: FileNode[]): ViewEntry[] {
  // Undefined unless exactly one document is selected, which removes preview, PDF conversion,
  // location and renaming.
  const item = selected.length === 1 ? selected[0] : undefined;
  return onlyShown([
    !selected.some((node) => node.isMorvaneDoc()) && { name: '下载', method: 'download' },
    { name: '分享', method: 'share', split: true },
    Boolean(item?.isPreviewDoc()) && { name: '预览', method: 'preview', split: true },
    Boolean(item?.isPdf()) && pdfTransferEntry,
    editEntry(item),
    Boolean(item) && { name: '跳转到目录', method: 'location' },
    { name: '添加到共享组', method: 'add2sharedir' },
    { name: '移入保险箱', method: 'move2safebox', split: true },
    Boolean(item) && { name: '重命名', method: 'rename', split: true },
    { name: '删除', method: 'remove' },
    { name: '详细信息', method: 'fileInfo' },
  ]);
}

export function toolbarItems(selected: FileNode[]): ViewEntry[] {
  const hasOnline = selected.some((node) => node.isMorvaneDoc());
  // Takes the shared library toolbar and drops only the download entry. One online document among
  // ten others is enough for that.
  return libraryToolbarItems(selected).filter(({ method }) => !hasOnline || method !== 'download');
}
