import type { FileNode } from '@shared/model/fileNode';

/** A folder of a tree as far as it is open. */
export interface TreeRow {
  folder: FileNode;
  /** The level, 0 for the top folder. */
  step: number;
  /** Its place among the folders beside it, from 1 on, and how many they are. */
  place: number;
  siblings: number;
}

export function treeRows(
  folders: readonly FileNode[],
  opened: ReadonlySet<FileNode>,
  step = 0,
): TreeRow[] {
  return folders.flatMap((folder, index) => {
    const row = { folder, step, place: index + 1, siblings: folders.length };
    return opened.has(folder) ? [row, ...treeRows(folder.getKidDirs(), opened, step + 1)] : row;
  });
}
