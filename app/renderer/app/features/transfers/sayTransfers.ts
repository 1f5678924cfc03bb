import { store } from '@core/store';
import { say } from '@shared/ui';
import type { ManagerState } from './summary';

const beginnings: Partial<Record<ManagerState, string>> = {
  uploadReadying: '开始上传',
  uploading: '开始上传',
  downloading: '开始下载',
  offlineDownloading: '开始离线下载',
};
const endings: Partial<Record<ManagerState, string>> = {
  complete: '传输已完成',
  pause: '传输已暂停',
  error: '有任务传输失败',
  spaceNotEnough: '储存空间不足，传输已停止',
};

/** Says when transfers begin and how they end, which others see in the navigation. */
export function sayTransfers(): void {
  let isUnderWay = false;
  let hasArrived = false;
  const { getters } = store;
  store.watch(
    (): [ManagerState, number] => [
      getters['manager/managerState'] ?? 'idle',
      getters['manager/doneCount'] ?? 0,
    ],
    ([state, done], [, doneBefore]) => {
      hasArrived = done > doneBefore || (isUnderWay && hasArrived);
      const text = (isUnderWay ? endings : beginnings)[state];
      if (!text) return;
      isUnderWay = !isUnderWay;
      // Where nothing is left, all may have been cancelled.
      say(state === 'complete' && !hasArrived ? '传输已取消' : text);
    },
  );
}
