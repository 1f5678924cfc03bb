import { emitter } from '@core/emitter';
import { here } from '@core/place';
import type { FileNode } from '@shared/model/fileNode';
import { editLocally } from '@operations/localEdit/editLocally';
import type { ViewEntry } from './menuEntries';

/** For a view in which a click on a document doesn't edit it; nothing for other files. */
export function localEditEntry(item: FileNode | undefined): ViewEntry | false {
  if (!item?.isNativeEditType()) return false;
  return { name: '编辑', method: 'nativeopen', run: () => editLocally(item, here()) };
}

export function cancelLocalEdit(node: FileNode): void {
  emitter.emit('operator:action', 'cancelOnlineEdit', node);
  node.setDownloading(false);
}
