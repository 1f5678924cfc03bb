/*
 * Restores bin items in batches and answers the nodes that are back, which the caller then takes
 * off the list. Ids under way are shared by all calls, so overlapping calls do not send an item
 * twice.
 */
import type { FileNode } from '@shared/model/fileNode';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { driveSpace, type BatchAnswer } from '@shared/spaces';
import { store } from '@core/store';
import { runBatch } from '@operations/runBatch';

/**
 * Ids of the nodes now being restored. They are added in the same turn as the filter that reads
 * them, so no other call can slip in between.
 */
const underWay = new Set<string>();

/** Puts items of the bin back where they were deleted, and answers those that are back. */
export async function restoreNodes(wanted: readonly FileNode[]): Promise<FileNode[]> {
  const nodes = wanted.filter((node) => !underWay.has(node.getId()));
  for (const node of nodes) underWay.add(node.getId());
  const { done, error } = await runBatch({
    name: 'restore',
    texts: { running: '正在还原', success: '已成功还原到原路径', someFailed: '部分还原失败:' },
    nodes,
    // One change for each target folder: three files from two folders give two entries.
    changes: (done) =>
      [...new Set(done.map((node) => node.getPdirKey()))].map((into) => ({
        space: driveSpace,
        into,
      })),
    request: restoreStep,
  });
  for (const node of nodes) underWay.delete(node.getId());
  // What could not be restored may have left the bin meanwhile.
  if (!error && done.length < nodes.length) void store.dispatch('recycle/loadFiles');
  if (done.length > 0) void store.dispatch('userInfo/loadSpaceFlowInfo');
  return done;
}

/**
 * Puts the bin's own keys in place of those in the answer, because the nodes that were sent are
 * known by their bin ids.
 */
async function restoreStep(fileNodes: FileNode[]): Promise<BatchAnswer> {
  const answer = await diskServices('PERSON').restoreRecycleDirFile({ fileNodes });
  return {
    dir_list: answer.dir_list?.map((entry) => ({ ...entry, dir_key: entry.recycle_dir_key })),
    file_list: answer.file_list?.map((entry) => ({ ...entry, file_id: entry.recycle_file_id })),
  };
}
