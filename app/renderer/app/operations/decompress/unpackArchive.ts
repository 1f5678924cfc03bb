/*
 * Has the service unpack an archive and follows the work in a progress box until it finishes,
 * fails or is cancelled. An order made of source keys, destination keys and chosen entries passes
 * from unpackArchive through extract to follow. When a password is missing or wrong, extract ends
 * and the password box starts it again with a completed order. Other failures end in a dialog
 * whose content depends on the result code.
 */
import type { SdkError } from '@bridge';
import { announce } from '@core/changes';
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { fileNoticeDialog } from '@features/itemNotices';
import { trackInBox } from '@kit/progress';
import { resultCodes } from '@protocol/resultCodes';
import { failureText } from '@shared/base/failureText';
import { pause } from '@shared/base/pause';
import { shownName } from '@shared/base/shownName';
import type { FileNode } from '@shared/model/fileNode';
import { namespace, type DecompressOrder } from '@shared/requests/filePreviewService';
import { driveSpace } from '@shared/spaces';
import { inSameEvent, linkOn, zvConfirm, zvInputBox, zvToast } from '@shared/ui';
import { isOutage, outlastRestart } from '@transfer/tasks';
import { chooseTargetFolder } from '../move/chooseTargetFolder';
import type { DecompressOptions } from '.';

/**
 * In bytes, 4294967296. The comparison is strict, so an archive of exactly this size is still
 * unpacked.
 */
const LARGEST_ARCHIVE = 4 * 1024 ** 3;
const POLL_INTERVAL = 2000;
const FULL_BAR_STAYS = 500;

interface Extraction {
  name: string;
  order: DecompressOrder;
  download: () => void;
}

export async function unpackArchive(archive: FileNode, options: DecompressOptions): Promise<void> {
  // Kept as a closure because it serves both the size notice here and the failure dialog at the
  // very end.
  const download = () => emitter.emit('operator:action', 'download', [archive], options);
  if (archive.getSize() > LARGEST_ARCHIVE) {
    const desc = '暂不支持超过4GB压缩包在线预览，建议下载后用其他方式打开';
    return fileNoticeDialog.show({ fileNode: archive, desc, btnText: '下载', submit: download });
  }
  const destination = await destinationOf(archive, options);
  if (!destination) return;
  const source = { pdirKey: archive.getPdirKey(), fileId: archive.getId() };
  const order = { ...source, ...destination, selectedList: options.selectedList };
  await extract({ name: shownName(archive.getName()), order, download });
}

/**
 * Gives the two keys of the destination folder, or a falsy value when no folder was chosen, on
 * which unpackArchive stops silently.
 */
async function destinationOf(archive: FileNode, { decompressTo }: DecompressOptions) {
  if (!decompressTo)
    return { dstPdirKey: archive.getPdirKey(), dstPPdirKey: archive.getPPdirKey() };
  const folder = await chooseTargetFolder({
    title: '解压到',
    fileNodes: [archive],
    dirCheck: false,
  });
  return folder && { dstPdirKey: folder.getId(), dstPPdirKey: folder.getPdirKey() };
}

async function extract(extraction: Extraction): Promise<void> {
  const { order } = extraction;
  try {
    const { task_id } = await inSameEvent(namespace('PERSON').decompress(order));
    if ((await follow(extraction, task_id)) === 'finished') zvToast.ok('解压完成');
  } catch (error) {
    // A failure without text is dropped without a dialog, and the announcement below is skipped
    // with it.
    if (!failureText(error)) return;
    // Returns before the announcement, because the next attempt runs extract anew and announces
    // for itself.
    if ((error as SdkError).ret === resultCodes.archivePassword) return askForPassword(extraction);
    tellOfEnd(extraction, error as SdkError);
  }
  // Some files may have arrived also when it did not finish.
  announce({ space: driveSpace, into: order.dstPdirKey });
  void store.dispatch('userInfo/loadSpaceFlowInfo');
}

/**
 * Asks for the progress every two seconds until the status is 0 or the box is cancelled. Failures
 * reach extract unless the user has cancelled, in which case they no longer matter.
 */
async function follow({ name, order }: Extraction, taskId?: string) {
  const service = namespace('PERSON');
  const box = trackInBox({
    title: '解压',
    msg: '正在解压',
    desc: name,
  });
  const { cancelled } = box;
  const ask = () => service.queryCompressProgress({ ...order, taskId });
  // Holds the cancel request, so that follow can wait for it before returning and extract
  // announces the folder only afterwards. Its own failure is swallowed.
  let stopping: Promise<unknown> | undefined;
  cancelled.addEventListener('abort', () => {
    stopping = outlastRestart(() => service.cancelDecompress({ taskId })).catch(() => {});
  });
  try {
    while (!cancelled.aborted) {
      const answer = await outlastRestart(ask, () => !cancelled.aborted);
      const isFinished = answer.decompress_status === 0;
      box.update(isFinished ? 100 : (answer.decompress_progress ?? 0));
      // The full bar stays for half a second before the box closes; an unfinished task waits the
      // whole interval.
      await pause(isFinished ? FULL_BAR_STAYS : POLL_INTERVAL, cancelled);
      // A cancellation during that last half second still counts as cancelled, so no success
      // message appears.
      if (isFinished && !cancelled.aborted) return 'finished';
    }
  } catch (error) {
    if (!cancelled.aborted) throw error;
  } finally {
    box.end();
  }
  await stopping;
  return 'cancelled';
}

function askForPassword(extraction: Extraction): void {
  const { name, order } = extraction;
  // An order that already holds a password was refused with it; on the first request there is
  // none, and no error is shown.
  if (order.password) zvToast.error('密码错误，请重新输入');
  zvInputBox.show({
    cls: 'modal-dialog-pw modal-dialog-pw-zip',
    title: `解压${name}`,
    placeholder: '请输入现有密码',
    type: 'password',
    submit: (password) => void extract({ ...extraction, order: { ...order, password } }),
  });
}

/**
 * For these codes the service's message is put before the advice to download; for other codes that
 * get this far the advice stands alone.
 */
const toldReasons: number[] = [
  resultCodes.archiveUnreadable,
  resultCodes.archiveExcessive,
  resultCodes.tooDeep,
  resultCodes.tooManyItems,
  resultCodes.fileTooLarge,
];
/** Downloading would not help. */
const hindrances: number[] = [
  resultCodes.fileGone,
  resultCodes.folderGone,
  resultCodes.notAllowed,
  resultCodes.accountRestricted,
  resultCodes.serviceDiskFull,
];

/**
 * The order of the cases matters: full space and partly unpacked archives have their own texts,
 * then come outages and hindrances without a download offer. Whatever is left offers the download,
 * so a new code lands there unless it is listed.
 */
function tellOfEnd({ download }: Extraction, error: SdkError): void {
  const { ret, msg } = error;
  const notice = { title: '提示', hideCancelBtn: true, ...linkOn(error) };
  if (ret === resultCodes.noSpaceLeft) {
    return zvConfirm.alert({ ...notice, msg: '解压失败，容量不足', desc: '请清理空间后重试' });
  }
  if (ret === resultCodes.archiveEntriesLeftOut) {
    return zvConfirm.info({ ...notice, msg: '部分内容未解压', desc: msg });
  }
  if (isOutage(error) || hindrances.includes(ret)) {
    return zvConfirm.alert({ ...notice, msg: '解压失败', desc: msg });
  }
  const reason = toldReasons.includes(ret) ? `${msg}，` : '';
  const desc = `${reason}可以尝试下载后用其它应用打开`;
  zvConfirm.info({ title: '提示', msg: '解压失败', desc, okBtnText: '下载', ok: download });
}
