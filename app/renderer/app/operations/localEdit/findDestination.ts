import { namespace } from '@shared/base/console';
import { FileNode } from '@shared/model/fileNode';
import type { Space } from '@shared/spaces';

const logger = namespace('operator');

export class FolderNotFound extends Error {}

/** The cloud folder in which the document was last known, with those above it where they can be told. */
export async function findDestination(
  document: FileNode,
  space: Pick<Space, 'path'>,
): Promise<FileNode> {
  const key = document.getPdirKey();
  if (!key) throw new FolderNotFound();
  const path = await space.path?.(key).catch((error: unknown) => {
    logger.error('no path to the folder of an edited file', error);
  });
  const folder = path?.reduce<FileNode | undefined>((above, item) => {
    const below = new FileNode(item);
    below.setParent(above);
    return below;
  }, undefined);
  return folder ?? new FileNode({ dir_key: key, pdir_key: document.getPPdirKey() });
}
