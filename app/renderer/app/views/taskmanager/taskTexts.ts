/*
 * Turns a transfer task into the texts of its row and decides whether it can be opened or retried.
 * The functions only read the task. statusText chooses the wording by state and leaves failed
 * children to failuresWithin and a failed task to failureText; both get their cause from reasonOf.
 * An empty string stands for nothing to say.
 */
import { causeOf, hasFailures, isOfDrive, isOffline, type ListedTask } from '@features/transfers';
import { resultCodes } from '@protocol/resultCodes';
import { format } from '@shared/base/format';
import { FolderTask, ParentTask, TaskState } from '@transfer/tasks';
import { UploadWish } from '@transfer/upload';

export const CUT_OFF = '网络连接失败，正在重试';

const VERBS: Record<ReturnType<ListedTask['getBizType']>, '上传' | '下载'> = {
  upload: '上传',
  belong: '上传',
  download: '下载',
  offline: '下载',
};

/** What a task's row says of its state. */
export function statusText(task: ListedTask): string {
  const verb = VERBS[task.getBizType()];
  // A lost connection outranks the state, so a RUNNING task shows this text too. Offline tasks are
  // sorted out first and aren't asked.
  if (!isOffline(task) && task.isCutOff()) return CUT_OFF;
  switch (task.getState()) {
    case TaskState.IDLE:
      return `等待${verb}`;
    case TaskState.PENDING:
      // A small file arrives in this state.
      if (verb === '下载' || isOffline(task)) return task.getSpeed() > 0 ? '下载中' : '';
      if (task.hasSubTask()) return '';
      if (task instanceof UploadWish) return task.paths ? '准备上传' : '正在读取';
      // Rounding down keeps 100% back until the scan is complete: 0.999 gives 99%.
      return `扫描中...${Math.floor(task.getScanProcessedPercent() * 100)}%`;
    case TaskState.READY:
      return `准备${verb}`;
    case TaskState.RUNNING:
      if (!(task instanceof ParentTask)) return `${verb}中`;
      // With 3 of 10 children done, 2 files failed and no message, an upload reads 上传中 3/10 · 2个文件
      // 上传失败.
      return [
        `${verb}中 ${task.getDoneTaskCount()}/${task.getSubTotalTaskCount()}`,
        ...(hasFailures(task) ? [failuresWithin(task, verb)] : []),
      ].join(' · ');
    case TaskState.PAUSE:
      return '已暂停';
    case TaskState.FAIL:
      return failureText(task, verb);
    case TaskState.DONE:
      if (isOffline(task)) return '离线下载到 ';
      if (task instanceof FolderTask && task.isPartial_) return `部分文件未${verb}，其余${verb}到 `;
      return `${verb}到 `;
    case TaskState.STOP:
      return '';
  }
}

export function sizeText(task: ListedTask): string {
  if (!task.getSize()) return '';
  const size = format.size(task.getSize());
  return task.isRunning() ? `${format.size(task.getProcessed())} / ${size}` : size;
}

export function speedText(bytesPerSecond: number): string {
  return bytesPerSecond > 0 ? `${format.size(bytesPerSecond)}/s` : '';
}

export function remainingText(task: ListedTask): string {
  const rest = task.getSize() - task.getProcessed();
  // The speed is the divisor below, so zero must leave here. The rest is negative when more was
  // processed than the size tells.
  if (task.getSpeed() <= 0 || rest < 0) return '';
  return `剩余 ${format.longTime(rest / task.getSpeed())}`;
}

/** Whether a click on the name shows the task's children. */
export function canOpen(task: ListedTask): boolean {
  if (!(task instanceof FolderTask)) return task instanceof ParentTask;
  return task.hasPreload_ && !task.isDone();
}

/** What was lost with the client is nowhere to be had again. */
export function canRetry(task: ListedTask): boolean {
  return !(task instanceof UploadWish && task.isLost);
}

function reasonOf(task: ListedTask): { ret?: number; msg: string } {
  const { ret, msg = '' } = causeOf(task);
  // Another machine has moved it, and no password brings it back into the drive.
  const isHidden = ret === resultCodes.safeTokenEnded && !isOffline(task) && isOfDrive(task);
  // Only the message is replaced; ret stays, so failureText can still put the code before it.
  return { ret, msg: isHidden ? '已移入保险箱' : msg };
}

function failuresWithin(task: ListedTask & ParentTask, verb: string): string {
  const { msg } = reasonOf(task);
  const [files, folders] = [task.getFailedFileCount(), task.getFailedFolderCount()];
  // A count of zero becomes false and is filtered out: 2 files and 1 folder give 2个文件、1个文件夹.
  const counts = [files > 0 && `${files}个文件`, folders > 0 && `${folders}个文件夹`];
  return `${counts.filter(Boolean).join('、')} ${verb}失败${msg && `：${msg}`}`;
}

function failureText(task: ListedTask, verb: string): string {
  const { ret, msg } = reasonOf(task);
  const code = ret ? `[${ret}]` : '';
  if (!(task instanceof ParentTask)) {
    // The code is left out when the message already contains it, so it isn't read twice.
    return `${verb}错误 ${msg.includes(String(ret)) ? '' : code}${msg}`;
  }
  if (task.getSubErrTaskCount() > 0) return failuresWithin(task, verb);
  return msg ? code + msg : `${verb}错误`;
}
