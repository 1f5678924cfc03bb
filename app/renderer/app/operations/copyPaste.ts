import { emitter } from '@core/emitter';
import type { Place } from '@core/place';
import { whenIn } from '@shared/base/gate';
import { textClipboard } from '@shared/base/textClipboard';
import { bridge } from '@shared/bridge';
import type { FileNode } from '@shared/model/fileNode';
import { zvToast } from '@shared/ui';

/** The placeholder was pasted into this folder of the system's file manager. */
type PastedOutside = (nodes: FileNode[], folder: string) => void;

type Paste = { done: (result?: unknown) => void } & (
  | { type: 'none'; context?: undefined }
  | { type: 'file'; context: string[] }
  | { type: 'placeHolder' | 'cutPlaceHolder'; context: FileNode[] }
);

const KEPT_LISTS = 3;

/** The system's clipboard holds only a number for cloud items; these are the items behind each. */
const lists = new Map<number, FileNode[]>();
let lastId = 0;

export function copyFilesToClipboard(nodes: FileNode[], onPaste: PastedOutside): void {
  bridge().clipboard?.copy(
    keep(nodes),
    whenIn((_id, folder: string) => onPaste(nodes, folder)),
  );
}

/** `onAbandoned` is not called when a later copy or cut of this window took the clipboard. */
export function cutFilesToClipboard(
  nodes: FileNode[],
  onPaste: PastedOutside,
  onAbandoned: () => void,
): void {
  const id = keep(nodes);
  console.log(`[copyPaste] cutFilesToClipboard called mapId=${id} files=[${keysOf(nodes)}]`);
  bridge().clipboard?.cut(
    id,
    whenIn((_id, folder: string) => {
      console.log(`[copyPaste] cut native callback fired id=${id} filePath=${folder}`);
      onPaste(nodes, folder);
    }),
    () => id === lastId && onAbandoned(),
  );
}

/**
 * Takes the clipboard for items that are yet to be listed: what was copied before can't be pasted in their place.
 * What is returned answers whether nothing else has taken it since.
 */
export function reserveClipboard(): () => Promise<boolean> {
  const id = keep([]);
  bridge().clipboard?.copy(
    id,
    whenIn(() => zvToast.warn('项目尚未全部列出，未能粘贴')),
  );
  return async () => (await bridge().clipboard?.getPasteValue())?.context === id;
}

/** Whether what lies on the system's clipboard can be pasted into the folder. */
export async function pasteAvaliable(target?: FileNode | null): Promise<boolean> {
  const value = await bridge().clipboard?.getPasteValue();
  if (value?.type !== 'placeHolder' && value?.type !== 'cutPlaceHolder') {
    return value?.type === 'file';
  }
  if (!target) return true;
  const source = lists.get(value.context)?.[0]?.getPdirKey();
  return source !== undefined && source.toLowerCase() !== target.getId().toLowerCase();
}

export async function pasteFilesFromClipboard(): Promise<Paste | undefined> {
  const paste = await bridge().clipboard?.paste();
  if (!paste || paste.type === 'none' || paste.type === 'file') return paste;
  return { type: paste.type, context: lists.get(paste.context) ?? [], done: paste.done };
}

/** As if they were dropped there. `done` hears of each path that has arrived. */
export function localFilesUpload(
  paths: string[],
  target: FileNode,
  place: Place,
  done: (path?: string) => void,
): void {
  const items = { first: paths[0] ?? '', count: paths.length, paths };
  emitter.emit('upload:dndUpload', target, items, place, (node) => done(node.getRawPath()));
}

/** For logs. A name would still stand there after its item has gone into the safebox. */
export function keysOf(nodes: readonly FileNode[]): string {
  return nodes.map((node) => node.getId()).join(', ');
}

function keep(nodes: FileNode[]): number {
  textClipboard.giveWay();
  lastId += 1;
  lists.set(lastId, nodes).delete(lastId - KEPT_LISTS);
  return lastId;
}
