import type { FileNode } from '@shared/model/fileNode';

/** A folder that is listed again keeps its length, or the user would lose the place in it. */
export function firstCount(folder: FileNode, pageSize: number): number {
  return Math.min(Math.max(pageSize, folder.getKidCount()), 10 * pageSize);
}
