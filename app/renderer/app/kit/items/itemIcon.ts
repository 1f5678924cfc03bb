import type { FileNode } from '@shared/model/fileNode';

/** The file type picture of an item; nothing where its own picture fills the place. */
export function itemIcon(node: FileNode, hasPicture: boolean): string | undefined {
  // The files of a collecting folder carry its key, too.
  if (node.isDir() && node.isInboxDir() && !node.isInboxClose()) return 'inbox';
  if (!hasPicture) return node.getType();
  return node.isVideo() ? 'gray' : undefined;
}
