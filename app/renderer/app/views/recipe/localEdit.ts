import type { SdkError } from '@bridge';
import { emitter } from '@core/emitter';
import type { FileNode } from '@shared/model/fileNode';
import type { ViewEntry } from './menuEntries';

/** Fetches a document and opens it with its program; its row shows how far that is. */
export function editLocally(node: FileNode, mod: string): void {
  const end = () => node.setDownloading(false);
  node.setDownloading(true);
  emitter.emit('operator:action', 'onlineEdit', node, {
    mod,
    progressCb: (processed: number) => node.setProcessed(processed),
    failCb: (_error: SdkError) => end(),
    completeCb: end,
  });
}

/** For a view in which a click on a document doesn't edit it; nothing for other files. */
export function localEditEntry(item: FileNode | undefined, mod: string): ViewEntry | false {
  if (!item?.isNativeEditType()) return false;
  return { name: '编辑', method: 'nativeopen', run: () => editLocally(item, mod) };
}

export function cancelLocalEdit(node: FileNode): void {
  emitter.emit('operator:action', 'cancelOnlineEdit', node);
  node.setDownloading(false);
}
