import { emitter } from '@core/emitter';
import type { FileNode } from '@shared/model/fileNode';
import { canEdit } from '@operations/localEdit/canEdit';
import type { ItemEntry } from './menuEntries';

/** For the menu of every view that shows documents; nothing where the user can't edit the item. */
export function editEntry(item: FileNode | undefined): ItemEntry | false {
  return canEdit(item) && { name: '编辑', method: 'edit' };
}

export function cancelLocalEdit(node: FileNode): void {
  emitter.emit('operator:action', 'cancelOnlineEdit', node);
  node.setDownloading(false);
}
