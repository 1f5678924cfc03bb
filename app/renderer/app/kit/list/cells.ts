import { format } from '@shared/base/format';
import type { FileNode } from '@shared/model/fileNode';

/** What the usual columns say of a file or folder. */
export const cells = {
  time: (node: FileNode) => format.prettyDate(node.getModifyTime(), true),
  size: (node: FileNode) => (node.isDir() ? '-' : String(node.getReadabilitySize() || '-')),
};
