import type { SdkError } from '@bridge';
import { emitter } from '@core/emitter';
import type { FileNode } from '@shared/model/fileNode';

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

export function cancelLocalEdit(node: FileNode): void {
  emitter.emit('operator:action', 'cancelOnlineEdit', node);
  node.setDownloading(false);
}
