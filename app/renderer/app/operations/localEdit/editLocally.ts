import type { FileNode } from '@shared/model/fileNode';
import { zvLimit, zvToast } from '@shared/ui';
import { emitter } from '@core/emitter';
import type { Place } from '@core/place';

/** Fetches a document and opens it with its program; its row shows how far that is. */
export function editLocally(
  node: FileNode,
  place: Place,
  { failed, completed }: { failed?: () => void; completed?: () => void } = {},
): void {
  const endWith = (tell?: () => void) => () => {
    node.setDownloading(false);
    tell?.();
  };
  node.setDownloading(true);
  emitter.emit('operator:action', 'onlineEdit', node, {
    ...place,
    progressCb: (processed: number) => node.setProcessed(processed),
    failCb: endWith(failed),
    completeCb: endWith(completed),
  });
}

/** The same for a document whose row may not be in sight: messages tell how it goes. */
export function openLocally(node: FileNode, place: Place): void {
  if (node.isDownloading()) return;
  const name = zvLimit(node.getName());
  zvToast.info(`正在加载${name}`);
  editLocally(node, place, {
    failed: () => zvToast.error(`${name}加载失败`),
    completed: () => zvToast.info(`${name}加载完成`),
  });
}
