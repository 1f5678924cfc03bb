/*
 * Restores items of a team's recycle bin: the user picks a folder and agrees to who will see them
 * there, then the items go to the team's service in steps. Giving up at either question changes
 * nothing. At the end, the items that `runBatch` reports as done leave the calling view.
 */
import { store } from '@core/store';
import { namespace as diskServices } from '@shared/requests/diskServices';
import type { BatchAnswer } from '@shared/spaces';
import { agreesToSight, chooseTargetFolder } from '../move';
import { callerSpace, listOf, type Nodes, type OperatorOptions } from '../operatorOptions';
import { runBatch } from '../runBatch';

/** Puts items of a team's recycle bin into a folder that the user picks. */
export async function restore(items: Nodes, options: OperatorOptions): Promise<void> {
  const fileNodes = listOf(items);
  const space = callerSpace(options, fileNodes[0]);
  const target = await chooseTargetFolder({
    fileNodes,
    space,
    title: '还原到',
    action: '还原到',
  });
  if (!target) return;
  const passage = { nodes: fileNodes, target, verb: '还原', mod: options.mod };
  if (!(await agreesToSight(space, passage))) return;

  const service = diskServices.ofTeam(space.downloadContext.team_uin!);
  // Made once, outside `request`, so that all steps of one restore carry the same batch id and
  // target.
  const destination = {
    batchId: String(Date.now()),
    dstPdirKey: target.getId(),
    dstPPdirKey: target.getPdirKey(),
  };
  const { done } = await runBatch({
    name: 'restore',
    texts: { running: '正在还原', success: '还原成功', someFailed: '部分文件还原失败:' },
    nodes: fileNodes,
    mod: options.mod,
    changes: () => [{ space, into: target.getId() }],
    async request(step): Promise<BatchAnswer> {
      const answer = await service.restoreRecycleDirFile({ fileNodes: step, ...destination });
      // The service answers with recycle keys, while a `BatchAnswer` names its items by `dir_key`
      // and `file_id`. The rest of each result is kept.
      return {
        dir_list: answer.dir_list?.map((item) => ({ ...item, dir_key: item.recycle_dir_key })),
        file_list: answer.file_list?.map((item) => ({ ...item, file_id: item.recycle_file_id })),
      };
    },
  });
  store.view(options.mod).commit('remove', done);
}
