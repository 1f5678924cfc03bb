/*
 * Deletes only those items whose content in the cloud still equals what `contents` holds for them,
 * and answers the others as failed. The present state is read first, files by their digests in one
 * query and folders by their totals, and both end up as strings in one map. After the comparison
 * the unchanged rest goes to `remove`, and its answer is joined with an entry for each item that
 * was kept.
 */
import { resultCodes } from '@protocol/resultCodes';
import type { FileNode } from '@shared/model/fileNode';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { isDir, isFile } from '@shared/requests/itemRecords';
import type { BatchAnswer, Space } from '@shared/spaces';
import { folderContent } from '@transfer/download';
import { fetchTotals } from '../fileInfo/serviceFacts';

const CHANGED = { retcode: -1, retmsg: '下载期间有更新，已保留在云端' };

/** What somebody has changed or added since is nowhere but in the cloud, so its item stays there. */
export async function removeUnchanged(
  nodes: FileNode[],
  contents: ReadonlyMap<FileNode, string>,
  remove: Space['remove'],
): Promise<BatchAnswer> {
  const now = await contentsNow(nodes);
  // An item missing from `now` is gone, which is no change: it goes on to `remove` with the rest.
  // One that `contents` lacks compares as undefined against a string, so it is kept.
  const changed = nodes.filter((node) => now.has(node) && now.get(node) !== contents.get(node));
  const rest = nodes.filter((node) => !changed.includes(node));
  // With nothing left to delete no request is sent, and the empty object gives two empty lists.
  const { dir_list = [], file_list = [] } = rest.length > 0 ? await remove(rest) : {};
  return {
    dir_list: [
      ...dir_list,
      ...isDir(changed).map((each) => ({ dir_key: each.getId(), ...CHANGED })),
    ],
    file_list: [
      ...file_list,
      ...isFile(changed).map((each) => ({ file_id: each.getId(), ...CHANGED })),
    ],
  };
}

/** Without those that are gone. */
async function contentsNow(nodes: FileNode[]): Promise<Map<FileNode, string>> {
  const files = isFile(nodes);
  const [answer, folders] = await Promise.all([
    files.length > 0 ? diskServices('PERSON').fetchFileInfo(files) : undefined,
    Promise.all(isDir(nodes).map(folderNow)),
  ]);
  // A file that comes without a digest still gets an entry, else it would pass for gone.
  const digests = new Map(answer?.file_list?.map((file) => [file.file_id, file.file_sha ?? '']));
  const there = files.filter((file) => digests.has(file.getId()));
  return new Map([
    ...there.map((file) => [file, digests.get(file.getId())!] as const),
    ...folders.flat(),
  ]);
}

async function folderNow(folder: FileNode): Promise<[FileNode, string][]> {
  try {
    const totals = await fetchTotals(folder);
    const { total_file_count = 0, total_dir_count = 0, total_file_size = 0 } = totals;
    const [files, folders, bytes] = [total_file_count, total_dir_count, total_file_size];
    return [[folder, folderContent({ files, folders, bytes })]];
  } catch (failure) {
    // Only a folder that is gone is left out. Another failure rejects before `remove` is called,
    // so nothing of this step is deleted unchecked.
    if ((failure as { ret?: number }).ret === resultCodes.folderGone) return [];
    throw failure;
  }
}
