import { store } from '@core/store';
import { requestsFor, type TeamNode } from '@features/team';
import { FileNode } from '@shared/model/fileNode';
import { placeOf, teamSpace, type FolderPlace } from '@shared/spaces';
import { chooseTargetFolder } from '../move';
import { listOf, type Nodes, type OperatorOptions } from '../operatorOptions';
import { runBatch } from '../runBatch';

/** Copies items of the user's own drive into a folder of the team; they stay in the drive, too. */
export async function importIntoTeam(
  team: TeamNode,
  target: FolderPlace,
  nodes: readonly FileNode[],
  mod?: string,
): Promise<void> {
  const batchId = String(Date.now());
  const { uin, nick_name } = store.state.userInfo;
  await runBatch({
    name: 'import',
    texts: { running: '正在导入', success: '导入成功', someFailed: '部分文件导入失败:' },
    isCopy: true,
    nodes,
    mod,
    changes: () => [{ space: teamSpace(team.getTeamUin()), into: target.dirKey }],
    request: (fileNodes) =>
      requestsFor(team).importFrom({
        batchId,
        fileNodes,
        src_uin: nodes[0]?.getOwnerUin() ?? Number(uin),
        src_nickname: nodes[0]?.getOwnerNickname() ?? nick_name ?? '',
        dst_dirkey: target.dirKey,
        dst_pdirkey: target.pdirKey,
      }),
  });
  void store.dispatch('team/loadUsedSpace');
}

/** The same, into a folder that the user picks; the team is the `payload`. */
export async function copyToTeam(items: Nodes, { payload, mod }: OperatorOptions): Promise<void> {
  const fileNodes = listOf(items);
  const team = payload as TeamNode;
  const target = await chooseTargetFolder({
    fileNodes,
    space: teamSpace(team.getTeamUin()),
    rootNode: treeOf(team),
    title: `复制到：${team.getName()}`,
    action: '复制到',
  });
  if (target) await importIntoTeam(team, placeOf(target), fileNodes, mod);
}

/** The team's folders as a tree of its own, with the user's rights on them. */
function treeOf(team: TeamNode): FileNode {
  return new FileNode({
    dir_key: team.getId(),
    pdir_key: team.getPdirKey(),
    dir_name: team.getName(),
    zyvo_team_dir_info: team.getTeamInfo(),
  });
}
