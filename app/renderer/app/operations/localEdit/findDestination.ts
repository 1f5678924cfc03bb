import { namespace } from '@shared/base/console';
import { FileNode } from '@shared/model/fileNode';
import type { Space } from '@shared/spaces';

const logger = namespace('operator');

export class FolderNotFound extends Error {}

/** The cloud folder of a file, also where a view shows it by its kind or its day. */
export async function findDestination(
  node: FileNode,
  space: Pick<Space, 'path'>,
): Promise<FileNode> {
  const key = node.getPdirKey();
  const parent = node.getParent();
  if (!key) throw new FolderNotFound();
  if (parent?.getId() === key) return parent;
  const path = await space.path?.(key).catch((error: unknown) => {
    logger.error('no path to the folder of an edited file', error);
    throw new FolderNotFound();
  });
  const folder = path?.reduce<FileNode | undefined>((above, item) => {
    const below = new FileNode(item);
    below.setParent(above);
    return below;
  }, undefined);
  return folder ?? new FileNode({ dir_key: key, pdir_key: node.getPPdirKey() });
}
