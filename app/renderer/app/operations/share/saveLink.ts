import { announce } from '@core/changes';
import { store } from '@core/store';
import { chooseSaveFolder, openShared, type ShareInfo } from '@features/share';
import { newDriveRoot } from '@features/upload/destinations';
import { pause } from '@shared/base/pause';
import type { FileNode } from '@shared/model/fileNode';
import { namespace as shareServices } from '@shared/requests/shareServices';
import { driveSpace } from '@shared/spaces';
import { showWhile, zvToast } from '@shared/ui';
import { outlastRestart } from '@transfer/tasks';
import type { SaveSharedOptions } from './index';

const FINISHED = 100;
const QUERY_PAUSE = 500;
/** Keys of the links that are being saved, from the first question on. */
const underWay = new Set<string>();

/** Who follows a link again meanwhile wants no second question, and no second copy. */
export async function saveLink(options: SaveSharedOptions): Promise<void> {
  const { shareKey } = options.payload;
  if (underWay.has(shareKey)) return;
  underWay.add(shareKey);
  await save(options).finally(() => underWay.delete(shareKey));
}

async function save({ payload, finish }: SaveSharedOptions): Promise<void> {
  const share = await openShared(payload.shareKey, payload.sharePwd);
  const { isOwner, fileList, shareKey } = share;
  if (!isOwner) {
    const folder = await chooseSaveFolder(newDriveRoot());
    if (!folder) return;
    // One that fails half-way has brought items too.
    await showWhile(copyInto(folder, share), '正在转存').finally(() => {
      announce({ space: driveSpace, into: folder.getId() });
      void store.dispatch('userInfo/loadSpaceFlowInfo');
    });
    zvToast.ok('转存成功');
    for (const node of fileList) {
      node.setPdirKey(folder.getId());
      node.setPPdirKey(folder.getPdirKey());
    }
  }
  finish?.({ isMyShare: isOwner, fileList, shareKey });
}

/** The service refuses the question about a task that has failed or is gone. */
async function copyInto(folder: FileNode, { shareKey, pwd }: ShareInfo): Promise<void> {
  const service = shareServices('PERSON');
  const target = { dstPdirKey: folder.getId(), dstPpdirKey: folder.getPdirKey() };
  const { save_session_key: saveSessionKey = '' } = await service.saveShareTo({
    shareKey,
    pwd,
    ...target,
  });
  const ask = () => service.queryShareSaveProgress({ saveSessionKey });
  while ((await outlastRestart(ask)).status !== FINISHED) await pause(QUERY_PAUSE);
}
