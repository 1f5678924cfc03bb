import type { DirItem } from '@protocol';
import { FileNode } from '@shared/model/fileNode';

/** A loaded folder is listed anew when it is opened next. */
export function markDirty(root: FileNode | null, key: string): void {
  root?.getKid(key, true)?.setDirty(true);
}

/** The child that stands for the item, made if need be. What lies around it is listed anew. */
export function stepInto(folder: FileNode, item: DirItem): FileNode {
  if (item.dir_key === folder.getId()) return folder;
  const known = folder.getKid(item.dir_key ?? '');
  const child = known ?? new FileNode(item);
  if (!known) folder.addNode(child);
  folder.setDirty(true);
  child.setDirty(true);
  return child;
}

/** The open folder and those above it get the names, places and rights that others gave them meanwhile. */
export function followPath(root: FileNode, open: FileNode, path: readonly DirItem[]): void {
  let above = root;
  for (const item of path.filter(({ dir_key }) => dir_key !== root.getId())) {
    const key = item.dir_key ?? '';
    const known = key === open.getId() ? open : (above.getKid(key) ?? root.getKid(key, true));
    const folder = known ?? new FileNode(item);
    if (folder.getParent() !== above) {
      folder.getParent()?.removeNode(folder);
      above.removeNode(folder);
      folder.setPdirKey(above.getId());
      folder.setPPdirKey(above.getPdirKey());
      // The lists of children set it too, but tell nobody who shows the path.
      folder.setParent(above);
      above.addNode(folder);
      above.setDirty(true);
    }
    folder.setName(item.dir_name ?? '');
    if (item.zyvo_team_dir_info) folder.setTeamInfo(item.zyvo_team_dir_info);
    above = folder;
  }
}

let newFolders = 0;

/** A folder that is still to be named, and that the service doesn't know yet. The one before may be on its way there. */
export function newFolderIn(folder: FileNode): FileNode {
  newFolders += 1;
  return new FileNode({
    dir_key: `__temp__${newFolders}`,
    pdir_key: folder.getId(),
    ppdir_key: folder.getPdirKey(),
    dir_name: freeName(folder, '新建文件夹'),
    tempcreate: true,
    renaming: true,
  });
}

function freeName(folder: FileNode, name: string): string {
  const taken = new Set(folder.getKidNodes().map((node) => node.getTempname() || node.getName()));
  let number = 0;
  while (taken.has(number ? `${name}${number}` : name)) number += 1;
  return number ? `${name}${number}` : name;
}
