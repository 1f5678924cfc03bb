import type { FileNode } from '@shared/model/fileNode';
import type { TaskOptions } from '../tasks';
import { getFileNodePath, type LocalFileNode } from './localFileNode';
import type { Finished } from './uploadRegistry';

/** What goes where: all that the upload of a file and of a folder have in common. */
export interface Placement {
  fileNode: LocalFileNode;
  destDir: FileNode;
  finished?: Finished;
  restored?: Partial<TaskOptions>;
}

/** Aims the node at its destination, and answers how its task begins. */
export function place({ fileNode, destDir, restored }: Placement): Omit<TaskOptions, 'type'> {
  fileNode.placeIn(destDir);
  return {
    name: fileNode.getName(),
    size: fileNode.getSize(),
    bizType: 'upload',
    category: fileNode.getCategory(),
    destPathText: getFileNodePath(destDir),
    ...restored,
  };
}
