import type { DirItem } from '@protocol';
import { FileNode, placeholderKey } from '@shared/model/fileNode';

/** By the root of their tree: the folders to which a path or the user has led, by their keys. */
const trees = new WeakMap<FileNode, Map<string, FileNode>>();

export function noteFolder(root: FileNode, folder: FileNode): void {
  if (!trees.has(root)) trees.set(root, new Map());
  trees.get(root)!.set(folder.getId(), folder);
}

export function isInTree(root: FileNode, folder?: FileNode): boolean {
  return folder === root || (folder !== undefined && isInTree(root, folder.getParent()));
}

/** What the window knows under the key: one of these folders, or an item of their lists. */
export function findHeld(root: FileNode, key: string): FileNode | undefined {
  const folders = trees.get(root) ?? new Map<string, FileNode>();
  for (const folder of [folders.get(key), root, ...folders.values()]) {
    const held = isInTree(root, folder) && folder!.getKid(key);
    if (held) return held;
  }
  return undefined;
}

/**
 * Answers the last folder of the path. It says only which folder stands below which: a folder's children are
 * those of its list.
 */
export function followPath(root: FileNode, path: readonly DirItem[]): FileNode {
  return path.reduce((above, item) => {
    const key = item.dir_key ?? '';
    if (key === above.getId()) return above;
    const folder = findHeld(root, key) ?? new FileNode(item);
    folder.setPdirKey(above.getId());
    folder.setPPdirKey(above.getPdirKey());
    folder.setParent(above);
    noteFolder(root, folder);
    return folder;
  }, root);
}

/** A folder that is still to be named, and that the service doesn't know yet. */
export function newFolderIn(folder: FileNode): FileNode {
  return new FileNode({
    dir_key: placeholderKey(),
    pdir_key: folder.getId(),
    ppdir_key: folder.getPdirKey(),
    dir_name: freeName(folder, '新建文件夹'),
    tempcreate: true,
    renaming: true,
  });
}

function freeName(folder: FileNode, name: string): string {
  const taken = new Set(folder.getKidNodes().map((node) => node.getTempname() || node.getName()));
  let number = 0;
  while (taken.has(number ? `${name}${number}` : name)) number += 1;
  return number ? `${name}${number}` : name;
}
