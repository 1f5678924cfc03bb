import { afterNaming } from '@shared/model/afterNaming';
import type { FileNode } from '@shared/model/fileNode';

/** Nothing stays selected or half named in a folder or category that the user no longer sees. */
export function leaveFolder(folder: FileNode): void {
  const nodes = folder.getKidNodes();
  for (const node of folder.getSelectedKids()) node.setSelected(false);
  for (const node of nodes.filter((each) => each.isRenaming())) {
    node.setRenaming(false);
    node.setTempname('');
  }
  folder.removeNodes(nodes.filter((node) => node.isTempcreate()));
}

/** Whether a name is being typed in a folder that has gone: it stays open until then. */
export function afterNamingIn(folder: FileNode, then: () => void): boolean {
  const named = folder.getKidNodes().find((node) => node.isRenaming());
  return named !== undefined && afterNaming(named, then);
}
