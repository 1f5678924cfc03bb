/*
 * Asks for the user's consent and then moves items of the drive into the safebox as one batch. The
 * batch reports the items as gone from the drive and the safebox's top folder as changed. What has
 * arrived is afterwards cleared from other places that may still show it. When the user has no
 * safebox yet, the failure turns into an offer to open one.
 */
import type { SdkError } from '@bridge';
import { store } from '@core/store';
import { resultCodes } from '@protocol/resultCodes';
import { serviceAddress } from '@shared/base/serviceAddress';
import type { FileNode } from '@shared/model/fileNode';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { driveSpace, spaceOf } from '@shared/spaces';
import { zvConfirm } from '@shared/ui';
import { listOf, type Nodes, type OperatorOptions } from './operatorOptions';
import { runBatch } from './runBatch';
import { showView } from './showView';
import { whereverTheyLie } from './whereverTheyLie';

const texts = {
  running: '正在移入保险箱',
  success: '移入保险箱成功',
  someFailed: '部分文件移入保险箱失败:',
};

/** Moves items of the drive to the top of the safebox, which need not be open for it. */
export function move2safebox(items: Nodes, { mod }: OperatorOptions): void {
  const nodes = listOf(items);
  if (nodes.length === 0) return;
  // Only the question about several items uses this; a single one is shown by its name instead.
  const kind = nodes.some((node) => node.isDir()) ? '文件(夹)' : '文件';
  zvConfirm.info({
    title: '移入保险箱',
    msg: nodes.length === 1 ? '确定要移动这个文件？' : `确定要移动这些${kind}？`,
    item: nodes.length === 1 ? nodes[0]!.getName() : undefined,
    desc: '已移动的文件可以在保险箱找到',
    ok: () => void moveIn(nodes, mod),
  });
}

async function moveIn(nodes: FileNode[], mod: string): Promise<void> {
  const { done } = await runBatch({
    name: 'move2safebox',
    texts,
    nodes,
    mod,
    // The safebox's view may have no root folder at this point; `into` is undefined then, and the
    // move itself doesn't depend on it.
    changes: (gone) => [
      { space: driveSpace, gone, sealed: true },
      { space: spaceOf('safebox'), into: store.view('safebox').rootFolder()?.getId() },
    ],
    request: whereverTheyLie(mod, driveSpace, (fileNodes) =>
      diskServices('PERSON').moveFileToSafeBox({ fileNodes }),
    ),
    explain: offerToCreate,
  });
  // Goes by what was really moved: after a partial failure the rest still runs for the items that
  // arrived.
  if (done.length === 0) return;
  // An image serves as a plain GET request whose answer nobody needs, so its failure doesn't
  // disturb the move.
  new Image().src = serviceAddress('/forget_pictures');
  store.dispatchIfLoaded('manager/forgetTraces', done);
}

/**
 * Answers true only for the missing safebox, after its own alert has been shown. Any other failure
 * gets false and no words from here.
 */
function offerToCreate({ ret }: SdkError): boolean {
  if (ret !== resultCodes.noSafebox) return false;
  zvConfirm.alert({
    title: '提示',
    msg: '未移入成功，请先开启保险箱',
    desc: '首次开启后，后续可正常添加文件',
    okBtnText: '开启保险箱',
    // Showing the view is all there is to do, hence the empty callback. The items stay in the
    // drive, and the user has to move them again.
    ok: () => showView({ alias: 'safebox', path: '/disk/safebox' }, () => {}),
  });
  return true;
}
