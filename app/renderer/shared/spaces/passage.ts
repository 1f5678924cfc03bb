import type { FileNode } from '../model/fileNode';
import type { FolderPlace } from './space';

export function placeOf(folder: FileNode): FolderPlace {
  return { dirKey: folder.getId(), pdirKey: folder.getPdirKey() };
}

/** A move or copy in the words of the requests. The first item's folder stands for all. */
export function passage(fileNodes: readonly FileNode[], target: FolderPlace) {
  return {
    fileNodes,
    srcPdirKey: fileNodes[0]?.getPdirKey() ?? '',
    srcPPdirKey: fileNodes[0]?.getPPdirKey(),
    dstPdirKey: target.dirKey,
    dstPPdirKey: target.pdirKey,
  };
}
