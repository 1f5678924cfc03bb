import type { FileNode } from '@shared/model/fileNode';
import { namespace as diskServices } from '@shared/requests/diskServices';
import type { BatchAnswer } from '@shared/spaces';
import { store } from '@core/store';
import { runBatch } from '@operations/runBatch';

/** The views that keep what they have listed, and may now lack an item. */
const VIEWS_OF_DRIVE = ['disk', 'doc', 'photo', 'time', 'video', 'audio'];

const underWay = new Set<string>();

/** Puts items of the bin back where they were deleted, and answers those that are back. */
export async function restoreNodes(wanted: readonly FileNode[]): Promise<FileNode[]> {
  const nodes = wanted.filter((node) => !underWay.has(node.getId()));
  for (const node of nodes) underWay.add(node.getId());
  const { done } = await runBatch({
    name: 'restore',
    texts: { running: '正在还原', success: '已成功还原到原路径', someFailed: '部分还原失败:' },
    nodes,
    request: restoreStep,
  });
  for (const node of nodes) underWay.delete(node.getId());
  if (done.length === 0) return done;

  void store.dispatch('userInfo/loadSpaceFlowInfo');
  store.commit('control/setRecentNeedUpdate', true);
  for (const alias of VIEWS_OF_DRIVE) store.view(alias).dispatch('refresh');
  return done;
}

async function restoreStep(fileNodes: FileNode[]): Promise<BatchAnswer> {
  const answer = await diskServices('PERSON').restoreRecycleDirFile({ fileNodes });
  return {
    dir_list: answer.dir_list?.map((entry) => ({ ...entry, dir_key: entry.recycle_dir_key })),
    file_list: answer.file_list?.map((entry) => ({ ...entry, file_id: entry.recycle_file_id })),
  };
}
