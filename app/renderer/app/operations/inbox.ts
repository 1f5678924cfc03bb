/*
 * Starts and stops the collecting of files in a folder of the drive. Both act on the first item
 * only, change the folder's node after the service has agreed, and announce its parent folder so
 * that views can follow. Failures of these requests end in `tellAndRefresh`, which tells the user
 * and may refresh the view.
 */
import { announce } from '@core/changes';
import { showOrTell } from '@core/place';
import { storage } from '@shared/base/storage';
import type { FileNode } from '@shared/model/fileNode';
import { choicesUnderWay } from '@shared/requests/choose';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { toFullDirItem } from '@shared/requests/itemRecords';
import { driveSpace } from '@shared/spaces';
import { inSameEvent, openDialog, tellFailure, zvConfirm, zvLimit, zvToast } from '@shared/ui';
import { firstOf, type Nodes, type OperatorOptions } from './operatorOptions';
import { refreshIfOutdated } from './refreshView';

/** Lets anyone put files into the folder, and shows the link for it. The first time, what that means. */
export async function inbox(nodes: Nodes, place: OperatorOptions): Promise<void> {
  const folder = firstOf(nodes);
  if (!folder) return;
  const { ZvInboxDialog, ZvInboxWelcome } = await inSameEvent(import('@features/inbox'));
  // The flag has three states: unset becomes 'yes', and 'yes' becomes 'no' only when the user
  // begins. Closing the welcome leaves 'yes', so it is shown again next time.
  if (!storage.get('isNewUser')) storage.set('isNewUser', 'yes');
  if (storage.get('isNewUser') === 'yes') {
    const welcome = openDialog(ZvInboxWelcome, (finish: (begins?: true) => void) => ({
      onBegin: () => finish(true),
      onClose: () => finish(),
    }));
    if (!(await welcome.answer)) return;
    storage.set('isNewUser', 'no');
  }
  // Its answer would not have a deadline that is still being sent.
  await inSameEvent(choicesUnderWay.save());
  // After a failure the catch resolves to undefined, so the check below ends the call with the
  // folder unchanged.
  const inboxInfo = await inSameEvent(
    diskServices('PERSON')
      .addInbox({ dirItem: toFullDirItem(folder) })
      .catch((error: unknown) => tellAndRefresh(error, place.mod)),
  );
  if (!inboxInfo) return;
  folder.setInboxDir(inboxInfo.inbox_key);
  folder.setInboxClose(false);
  // The service counts in seconds and `Date.now()` in milliseconds: 1000 becomes 1000000 before
  // they are compared. A missing or zero time means the collecting has not ended.
  const isEnded = inboxInfo.expired_time && inboxInfo.expired_time * 1000 <= Date.now();
  const state = isEnded ? '的收集已截止' : '已开始收集文件';
  const mayCome = showOrTell(place, `“${zvLimit(folder.getName(), 20)}”${state}`);
  const properties = (onClose: () => void) => ({ inboxInfo, inboxName: folder.getName(), onClose });
  await openDialog(ZvInboxDialog, properties, { mayCome }).answer;
  // Comes only after the dialog is closed, so what was changed in it is included in what views
  // then load.
  announce({ space: driveSpace, into: folder.getPdirKey() });
}

export function closeInbox(nodes: Nodes, { mod }: OperatorOptions): void {
  const folder = firstOf(nodes);
  if (!folder) return;
  zvConfirm.info({
    title: '停止收集',
    msg: '确定要停止收集文件吗？',
    item: folder.getName(),
    desc: '停止收集后将不会再收到文件',
    // This catch serves both requests of `stopCollecting`, the lookup of the key as well as the
    // closing.
    ok: () => stopCollecting(folder).catch((error: unknown) => tellAndRefresh(error, mod)),
  });
}

async function stopCollecting(folder: FileNode): Promise<void> {
  const drive = diskServices('PERSON');
  // The key is asked for only when the node doesn't carry one.
  const inboxKey =
    folder.getExtInfo().inbox_key ||
    (await drive.fetchInboxInfo({ dirItem: toFullDirItem(folder) })).inbox_info!.inbox_key!;
  await drive.modifyInboxAccessPolicy({ inboxKey, isCloseInbox: true });
  // Stands after the awaited request: if that fails, the node still counts as open and no success
  // is told.
  folder.setInboxClose(true);
  announce({ space: driveSpace, into: folder.getPdirKey() });
  zvToast.ok('已停止收集文件');
}

/**
 * Returns nothing on purpose for `inbox`, which reads the undefined as a failed request.
 */
function tellAndRefresh(error: unknown, mod: string): void {
  tellFailure(error);
  refreshIfOutdated(error, mod);
}
