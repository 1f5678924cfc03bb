/*
 * Connects copy, cut and paste of cloud items with the clipboard, in both directions. Items pasted
 * outside are downloaded to the chosen folder; after a cut, each one is also deleted once its
 * download reports that it has finished. Pasting inside the app copies, moves or uploads,
 * depending on what the clipboard holds. The items marked as cut are kept in the `disk` view of
 * the store, and a new copy, a paste that moves, or an abandoned cut clears them.
 */
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { tellDownload } from '@features/dragdrop';
import { pause } from '@shared/base/pause';
import type { FileNode } from '@shared/model/fileNode';
import { zvLimit, zvToast } from '@shared/ui';
import type { Finished } from '@transfer/download';
import {
  copyFilesToClipboard,
  cutFilesToClipboard,
  keysOf,
  localFilesUpload,
  pasteAvaliable,
  pasteFilesFromClipboard,
} from './copyPaste';
import type { DownloadWishes } from './download';
import { copyTo, moveTo } from './move';
import { listOf, type Nodes, type OperatorOptions } from './operatorOptions';
import { remove } from './remove';

/** So long an item that has arrived outside waits for others, in milliseconds: with very many, longer each time. */
const [FIRST_WAIT, LONGEST_WAIT] = [500, 4000];

export function copy(items: Nodes, place: OperatorOptions): void {
  const nodes = listOf(items);
  if (nodes.length === 0) return;
  store.view('disk').dispatch('clearCut');
  copyFilesToClipboard(nodes, (pasted, savePath) => downloadPasted(pasted, { ...place, savePath }));
}

/** Pasted outside, an item is deleted once it has arrived there, and stays in view until it is. */
export function cut(items: Nodes, place: OperatorOptions): void {
  const nodes = listOf(items);
  if (nodes.length === 0) return;
  const busy = nodes.find((node) => node.isDownloading());
  // One item still downloading refuses the cut for the whole selection, before anything is marked
  // or put on the clipboard.
  if (busy) return zvToast.warn(`文件${zvLimit(busy.getName())}下载中，不允许剪切或移动`);
  const files = `files=[${keysOf(nodes)}]`;
  log(`cut start mod=${place.mod} ${files}`);
  store.view('disk').dispatch('cut', nodes);

  function onPaste(pasted: FileNode[], savePath: string): void {
    log(`onSystemPaste triggered savePath=${savePath} ${files}`);
    // Made anew for each paste, so the downloads of one paste share a queue and its waiting times.
    const removeSoon = removingTogether(place);
    const finished: Finished = (node, content) => {
      log(`finished: about to remove fileNode=${node.getId()} savePath=${savePath}`);
      removeSoon(node, content);
    };
    downloadPasted(pasted, { ...place, savePath, finished });
  }
  cutFilesToClipboard(nodes, onPaste, () => {
    log(`onCutCancel triggered ${files}`);
    store.view('disk').dispatch('clearCut');
  });
}

/** Copies or moves the clipboard's cloud items into the folder, or uploads its local files. */
export async function paste(
  target: FileNode | null | undefined,
  place: OperatorOptions,
): Promise<void> {
  // Also stops cloud items from being pasted into the folder they were taken from.
  if (!target || !(await pasteAvaliable(target))) return;
  const pasted = await pasteFilesFromClipboard();
  if (!pasted || pasted.type === 'none') return;
  const { done } = pasted;
  if (pasted.type === 'file') return localFilesUpload(pasted.context, target, place, done);
  if (pasted.type === 'placeHolder') return void copyTo(pasted.context, target, { ...place, done });
  store.view('disk').dispatch('clearCut');
  void moveTo(pasted.context, target, { ...place, done });
}

/** One by one, deleting very many items would take far longer than their downloads. */
function removingTogether(place: OperatorOptions): Finished {
  let arrived = new Map<FileNode, string>();
  let isRemoving = false;
  async function removeAll(): Promise<void> {
    isRemoving = true;
    // Waits run 500, 1000, 2000, then 4000 ms each round, and start at 500 again once the queue
    // has run empty.
    for (let wait = FIRST_WAIT; arrived.size > 0; wait = Math.min(2 * wait, LONGEST_WAIT)) {
      await pause(wait);
      // The map is swapped before the deletion is awaited: what arrives meanwhile lands in the new
      // one and gets the next round.
      const contents = arrived;
      arrived = new Map();
      // A failed deletion is swallowed, since otherwise the loop would end with `isRemoving` still
      // true and later arrivals would never be deleted.
      await remove([...contents.keys()], { ...place, silent: true, contents }).catch(() => {});
    }
    isRemoving = false;
  }
  return (node, content) => {
    arrived.set(node, content);
    if (!isRemoving) void removeAll();
  };
}

function downloadPasted(nodes: FileNode[], wishes: DownloadWishes): void {
  emitter.emit('operator:action', 'download', nodes, { ...wishes, shortcut: true });
  tellDownload(nodes);
}

function log(line: string): void {
  console.log(`[operator/cut] ${line}`);
}
