import { announce } from '@core/changes';
import { store } from '@core/store';
import { chooseSaveFolder, openShared, type ShareInfo } from '@features/share';
import { newDriveRoot } from '@features/upload/destinations';
import { pause } from '@shared/base/pause';
import type { FileNode } from '@shared/model/fileNode';
import { namespace as shareServices } from '@shared/requests/shareServices';
import { driveSpace } from '@shared/spaces';
import { showWhile, zvToast } from '@shared/ui';
import { outlastOutage } from '@transfer/tasks';
import type { SaveSharedOptions } from './index';

const FINISHED = 100;
const QUERY_PAUSE = 500;
/** By the keys of a link and of a folder: when all of it had last come there. Each waits for the one before. */
const savings = new Map<string, Promise<number>>();

export async function saveLink({ payload, finish }: SaveSharedOptions): Promise<void> {
  const followedAt = performance.now();
  const share = await openShared(payload.shareKey, payload.sharePwd);
  const { isOwner, fileList, shareKey } = share;
  if (!isOwner) {
    const folder = await chooseSaveFolder(newDriveRoot());
    if (!folder) return;
    const copy = `${shareKey} ${folder.getId()}`;
    const before = savings.get(copy) ?? Promise.resolve(0);
    // Who follows a link twice is asked twice, and means the copy that has come since.
    const saving = before.then((savedAt) =>
      savedAt > followedAt ? savedAt : showWhile(copyInto(folder, share), '正在转存'),
    );
    savings.set(
      copy,
      saving.catch(() => 0),
    );
    await saving;
    zvToast.ok('转存成功');
    for (const node of fileList) {
      node.setPdirKey(folder.getId());
      node.setPPdirKey(folder.getPdirKey());
    }
  }
  finish?.({ isMyShare: isOwner, fileList, shareKey });
}

/** Answers when all of it had come. The service refuses the question about a task that has failed or is gone. */
async function copyInto(folder: FileNode, { shareKey, pwd }: ShareInfo): Promise<number> {
  const service = shareServices('PERSON');
  const target = { dstPdirKey: folder.getId(), dstPpdirKey: folder.getPdirKey() };
  try {
    const { save_session_key: saveSessionKey = '' } = await service.saveShareTo({
      shareKey,
      pwd,
      ...target,
    });
    // The service goes on saving when it is back.
    const ask = () =>
      outlastOutage(
        () => service.queryShareSaveProgress({ saveSessionKey }),
        () => true,
      );
    while ((await ask()).status !== FINISHED) await pause(QUERY_PAUSE);
    return performance.now();
  } finally {
    // One that fails half-way has brought items too.
    announce({ space: driveSpace, into: folder.getId() });
    void store.dispatch('userInfo/loadSpaceFlowInfo');
  }
}
