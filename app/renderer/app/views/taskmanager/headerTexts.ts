/*
 * Puts the state of all transfers into a title, a line of information and the two speeds. The
 * overall state that the caller passes in picks the wording, while counts and speeds are read from
 * the manager's queues on each call. States in which something runs give counts and mostly speeds,
 * the others a title or nothing at all. When space runs out, the uploads are walked down to their
 * files to sum up what is still needed.
 */
import type { RootState } from '@core/store';
import { aliveCount, countOf, queuesOf, type ManagerState } from '@features/transfers';
import { format } from '@shared/base/format';
import type { zvTask, zvTaskQueue } from '@transfer/tasks';
import { CUT_OFF, speedText } from './taskTexts';

type Manager = NonNullable<RootState['manager']>;

export interface HeaderTexts {
  title?: string;
  info?: string;
  upload?: string;
  download?: string;
}

/** All transfers in a few words. */
export function headerTexts(overall: ManagerState, manager: Manager, root: RootState): HeaderTexts {
  const {
    uploadTaskQueue: uploads,
    downloadTaskQueue: downloads,
    safeboxTaskNode: group,
  } = manager;
  const unfinished = countOf(manager, 'getExecuteCount');
  const processing = countOf(manager, 'getProcessingCount');
  const failed = countOf(manager, 'getErrorCount');
  const alive = aliveCount(manager);
  // With 3 of 5 at work it reads `3/5`. When all 5 are, the first number is dropped.
  const info = `${processing === alive ? '' : `${processing}/`}${alive} 项任务进行中`;
  const upload = speedText((uploads?.getSpeed() ?? 0) + (group?.getSpeed() ?? 0));
  const download = speedText(downloads?.getSpeed() ?? 0);
  const isCutOff =
    group?.isCutOff() || queuesOf(manager).some((queue) => queue.getCutOffCount() > 0);
  switch (overall) {
    case 'uploadReadying':
    case 'uploading':
    case 'downloading':
      // A lost connection is told just while neither direction has a speed to show.
      if (isCutOff && !upload && !download) return { title: CUT_OFF, info };
      if (overall === 'uploadReadying') return { title: '准备中', info, upload, download };
      // The word stands in for a missing speed in the direction that the overall state names. The
      // other direction stays empty.
      return {
        info,
        upload: upload || (overall === 'uploading' ? '上传中' : ''),
        download: download || (overall === 'downloading' ? '下载中' : ''),
      };
    case 'offlineDownloading':
      return { title: '离线下载中', info };
    case 'pause':
      // Failed tasks are taken off, so 5 unfinished with 2 failed read as 3 paused.
      return { title: `${unfinished - failed}项任务已暂停` };
    case 'error':
      return { title: `${failed}项任务失败` };
    case 'spaceNotEnough':
      return { title: '储存空间不足', info: storageNotice(uploads, root) };
    case 'complete':
      return { title: '任务已完成' };
    case 'idle':
      return {};
  }
}

function storageNotice(uploads: zvTaskQueue | null, { control, team }: RootState): string {
  // For a team no amount is given: a manager of it gets an empty line, the others are sent to
  // their administrator.
  if (control.diskMode === 'team') {
    return team.curTeamNode?.hasTeamAuth('TEAM_MANAGE') ? '' : '请联系管理员扩充存储空间';
  }
  const needed = (uploads?.getExecuteTasks() ?? []).reduce((sum, task) => sum + toCome(task), 0);
  return `完成本次任务还需${format.size(needed)}空间`;
}

/** The bytes of its files that have still to arrive: the others take their space already. */
function toCome(task: zvTask): number {
  if (task.isDone()) return 0;
  // A file counts in full until it is done, however much of it has been sent.
  if (!task.hasSubTask()) return task.getSize();
  return task.getSubTasks().reduce((sum, child) => sum + toCome(child), 0);
}
