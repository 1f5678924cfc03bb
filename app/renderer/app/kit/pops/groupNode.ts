import type { FileNode } from '@shared/model/fileNode';

/** A group of a view's entries, such as the files of one upload. */
export interface GroupNode {
  getKidNodes(): FileNode[];
  getPicNum(): number;
  getVideoNum(): number;
}
