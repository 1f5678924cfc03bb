import type { FileNode } from '../model/fileNode';

/** A rename in the words of the requests for folders and for files. */
export function renaming(node: FileNode, from: string, to: string) {
  const above = { ppdirKey: node.getPPdirKey(), pdirKey: node.getPdirKey() };
  return {
    folder: { ...above, dirKey: node.getId(), srcDirName: from, dstDirName: to },
    file: { ...above, fileId: node.getId(), srcFileName: from, dstFileName: to },
  };
}
