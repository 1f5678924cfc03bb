/*
 * Asks the service for facts about items that their nodes don't hold yet: a folder's counts and
 * size, and the names of the folders above an item. Counts and names come back as text, while
 * sizes are written into the given nodes, to be read there once the promise has settled. Nothing
 * is caught here, so a failed request rejects to the caller.
 */
import type { FileNode } from '@shared/model/fileNode';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { request } from '@shared/requests/request';
import type { Space } from '@shared/spaces';

/** What lies in the folder at any depth, in words. The folder learns its size. */
export async function fetchContents(folder: FileNode): Promise<string> {
  const {
    total_file_count = 0,
    total_dir_count = 0,
    total_file_size = -1,
  } = await fetchTotals(folder);
  // The default -1 marks an answer without a size, and the folder then keeps what it had. An empty
  // folder's 0 is stored.
  if (total_file_size >= 0) folder.setSize(total_file_size);
  return `${total_file_count}个文件, ${total_dir_count}个文件夹`;
}

export function fetchTotals(folder: FileNode) {
  return request.webapp({
    name: 'DiskDirQuery',
    data: {
      dir_key: folder.getId(),
      pdir_key: folder.getPdirKey(),
      option: 1,
      get_dir_detail_info: true,
      get_sub_dir_detail_info: true,
    },
  });
}

/** The folders learn their sizes. */
export async function fetchSizes(folders: FileNode[]): Promise<void> {
  // Keys are lower-cased here and at the lookup, so differing case can't lose a folder. An entry
  // that matches no folder is skipped.
  const byKey = new Map(folders.map((folder) => [folder.getId().toLowerCase(), folder]));
  const answer = await diskServices('PERSON').fetchDirInfo(folders.map((each) => each.getId()));
  for (const { dir_key = '', total_file_size = 0 } of answer.dir_info_list ?? []) {
    byKey.get(dir_key.toLowerCase())?.setSize(total_file_size);
  }
}

/** The names of the folders above the item; empty where the service tells none. */
export async function fetchPath(node: FileNode, space?: Space): Promise<string> {
  const dir_key = node.isDir() ? node.getId() : node.getPdirKey();
  const { items = [] } = space?.downloadContext.safebox
    ? { items: await space.path?.(dir_key) }
    : await request.webapp({ name: 'LibDirPathGet', data: { dir_key } });
  // A folder was asked for by its own key, so the last name is its own and goes: A, B, C for
  // folder C gives "A / B". A file was asked for by its parent, and all names stay.
  const above = node.isDir() ? items.slice(0, -1) : items;
  return above.map(({ dir_name }) => dir_name).join(' / ');
}
