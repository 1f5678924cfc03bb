import type { FileNode } from '../model/fileNode';

/** Nodes as the items that commands name them by. */

export function isDir(nodes: readonly FileNode[]): FileNode[] {
  return nodes.filter((node) => node.isDir());
}

export function isFile(nodes: readonly FileNode[]): FileNode[] {
  return nodes.filter((node) => !node.isDir());
}

export function toDirItem(node: FileNode) {
  return { pdir_key: node.getPdirKey(), dir_key: node.getId(), dir_name: node.getName() };
}

/** A folder item for commands that also ask for the folder above its parent. */
export function toFullDirItem(node: FileNode) {
  return { ppdir_key: node.getPPdirKey(), ...toDirItem(node) };
}

export function toFileItem(node: FileNode) {
  return {
    ppdir_key: node.getPPdirKey(),
    pdir_key: node.getPdirKey(),
    file_id: node.getId(),
    filename: node.getName(),
  };
}

/** Both kinds as full items, each in the order given. */
export function toItemLists(nodes: readonly FileNode[]) {
  return {
    dir_list: isDir(nodes).map(toFullDirItem),
    file_list: isFile(nodes).map(toFileItem),
  };
}

/** Items of a recycle bin that are to be deleted for ever. */
export function toRecycledItems(nodes: readonly FileNode[]) {
  return {
    dir_list: isDir(nodes).map((node) => ({
      dir_key: node.getId(),
      dir_name: node.getName(),
      team_info: node.getTeamInfo(),
    })),
    file_list: isFile(nodes).map((node) => ({
      file_id: node.getId(),
      filename: node.getName(),
      team_info: node.getTeamInfo(),
    })),
  };
}

export function groupBy<Item>(
  items: readonly Item[],
  key: (item: Item) => string,
): Record<string, Item[]> {
  const groups = Object.create(null) as Record<string, Item[]>;
  for (const item of items) (groups[key(item)] ??= []).push(item);
  return groups;
}
