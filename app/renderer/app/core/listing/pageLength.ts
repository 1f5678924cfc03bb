import type { FileNode } from '@shared/model/fileNode';

/** What a folder has listed already comes anew in fewer, longer pages. */
export function pageLength(folder: FileNode, start: number, usual: number): number {
  return Math.min(Math.max(usual, folder.getKidCount() - start), 10 * usual);
}
