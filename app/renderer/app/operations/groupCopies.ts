/*
 * Copies items between the drive and shared groups, one function for each direction. Both first
 * settle the target and the group's owner, ending silently when either is missing, and then hand
 * the nodes to a batch whose requests share one record built by `groupCopy`. The batch is told
 * which space and folder change, which is the side that receives the copies.
 */
import { mayAddData } from '@core/user/mayAddData';
import { userAsMember } from '@features/groups/userAsMember';
import type { FileNode } from '@shared/model/fileNode';
import type { ShareDirNode } from '@shared/model/shareDirNode';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { toItemLists } from '@shared/requests/itemRecords';
import type { GroupOwner } from '@shared/requests/shareService';
import { driveSpace, groupSpace, spaceOf } from '@shared/spaces';
import { inSameEvent, openDialog } from '@shared/ui';
import { chooseTargetFolder } from './move/chooseTargetFolder';
import { listOf, type Nodes, type OperatorOptions } from './operatorOptions';
import { runBatch } from './runBatch';

interface GroupDestination {
  /** A group or a folder in one. The user is asked for a group when it is missing. */
  destShareDirNode?: FileNode;
  /**
   * Needed together with `destShareDirNode`: without it the copy ends before any request. A group
   * picked in the dialog brings its own owner, which goes first.
   */
  owner?: GroupOwner;
}

/** Copies items of the drive into a shared group. */
export async function add2sharedir(
  items: Nodes,
  options: OperatorOptions & GroupDestination,
): Promise<void> {
  const nodes = listOf(items);
  if (nodes.length === 0 || !mayAddData()) return;
  // The dialog opens only when no destination was given. If it ends without a group, `target`
  // stays undefined and nothing is sent.
  const group = options.destShareDirNode ? undefined : await chooseGroup();
  const target = group ?? options.destShareDirNode;
  const owner = group?.getOwner() ?? options.owner;
  if (!target || !owner) return;
  await runBatch({
    name: 'add2sharedir',
    texts: { running: '正在添加到共享', success: '共享成功', someFailed: '部分文件共享失败:' },
    isCopy: true,
    nodes,
    mod: options.mod,
    changes: () => [{ space: groupSpace(owner), into: target.getId() }],
    request: (step) =>
      diskServices('PERSON').shareDirDirFileCopyFromZyvo({
        ...groupCopy(step, target, owner),
        dst_owner_uin: owner.share_root_dir_uin,
      }),
  });
}

/** Copies items of a shared group into a folder of the drive. */
export async function store2zyvo(items: Nodes, { mod }: OperatorOptions): Promise<void> {
  const nodes = listOf(items);
  // The owner is that of the group the items come from, read from the first item's space; it
  // stands for the whole batch.
  const { owner } = spaceOf('sharedir', nodes[0]).downloadContext;
  if (nodes.length === 0 || !owner) return;
  const target = await chooseTargetFolder({ fileNodes: nodes, title: '保存到Zyvo' });
  if (!target) return;
  await runBatch({
    name: 'store2zyvo',
    texts: { running: '正在保存', success: '保存成功', someFailed: '部分文件保存失败:' },
    isCopy: true,
    nodes,
    mod,
    changes: () => [{ space: driveSpace, into: target.getId() }],
    // Here the owner names the source group, while in `add2sharedir` it names the receiving one,
    // which is why only that request adds `dst_owner_uin`.
    request: (step) =>
      diskServices('PERSON').shareDirDirFileCopyToZyvo(groupCopy(step, target, owner)),
  });
}

async function chooseGroup(): Promise<ShareDirNode | undefined> {
  const { default: Dialog } = await inSameEvent(
    import('@features/groups/ZvChooseSharedirDialog.vue'),
  );
  // Submit and close share one `finish`: a submit answers with the group, and an answer without
  // one counts as a cancel.
  return openDialog(Dialog, (finish: (group?: ShareDirNode) => void) => ({
    userInfo: userAsMember(),
    onSubmit: finish,
    onClose: finish,
  })).answer;
}

/**
 * The source folder is read from the first node alone, so the list must not be empty and its items
 * must lie in the same folder. The target may be a group or a folder in one, as only its own key
 * and its parent's are used.
 */
function groupCopy(nodes: FileNode[], target: FileNode, owner: GroupOwner) {
  return {
    ...toItemLists(nodes),
    srcPdirKey: nodes[0]!.getPdirKey(),
    srcPPdirKey: nodes[0]!.getPPdirKey(),
    dst_pdir_key: target.getId(),
    dst_ppdir_key: target.getPdirKey(),
    owner,
  };
}
