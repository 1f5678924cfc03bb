import type { RootState } from '@core/store';
import type { ManagerState } from '@features/transfers';
import { format } from '@shared/base/format';
import type { zvTaskQueue } from '@transfer/tasks';
import { speedText } from './taskTexts';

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
    wishQueue: wishes,
    downloadTaskQueue: downloads,
    offlineTaskQueue: offline,
    safeboxTaskNode: group,
  } = manager;
  const sum = (count: (source: Pick<zvTaskQueue, Counter>) => number) =>
    [uploads, wishes, downloads, offline, group].reduce(
      (total, source) => total + (source ? count(source) : 0),
      0,
    );
  const unfinished = sum((source) => source.getExecuteCount());
  const processing = sum((source) => source.getProcessingCount());
  const failed =
    [uploads, wishes, downloads, offline].reduce(
      (total, queue) => total + (queue?.getErrorCount() ?? 0),
      0,
    ) + (group?.getSubErrTaskCount() ?? 0);
  const underWay = {
    info: `${processing === unfinished ? '' : `${processing}/`}${unfinished} 项任务进行中`,
    upload:
      speedText((uploads?.getSpeed() ?? 0) + (group?.getSpeed() ?? 0)) ||
      (overall === 'uploading' ? '上传中' : ''),
    download: speedText(downloads?.getSpeed() ?? 0) || (overall === 'downloading' ? '下载中' : ''),
  };
  switch (overall) {
    case 'uploadReadying':
      return { title: '准备中', ...underWay };
    case 'uploading':
    case 'downloading':
      return underWay;
    case 'offlineDownloading':
      return { title: '离线下载中', info: underWay.info };
    case 'pause':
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

type Counter = 'getExecuteCount' | 'getProcessingCount';

function storageNotice(uploads: zvTaskQueue | null, { control, team }: RootState): string {
  if (control.diskMode === 'team') {
    return team.curTeamNode?.hasTeamAuth('TEAM_MANAGE') ? '' : '请联系管理员扩充存储空间';
  }
  const needed = (uploads?.getExecuteTasks() ?? []).reduce((sum, task) => sum + task.getSize(), 0);
  return `完成本次任务还需${format.size(needed)}空间`;
}
