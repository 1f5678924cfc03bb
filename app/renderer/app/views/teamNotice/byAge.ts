import { today as midnight } from '@shared/base/today';
import type { NoticeNode } from './noticeNode';

const SEVEN_DAYS = 7 * 24 * 60 * 60 * 1000;

export interface NoticesByAge {
  todayList: NoticeNode[];
  last7dayList: NoticeNode[];
  over7dayList: NoticeNode[];
}

/** Each notice is in one of the lists; today's are sorted, the newest first. */
export function byAge(notices: readonly NoticeNode[], now = new Date(midnight())): NoticesByAge {
  const today = new Date(now.getFullYear(), now.getMonth(), now.getDate()).getTime();
  const within = (from: number, to: number) =>
    notices.filter((notice) => notice.getTime() >= from && notice.getTime() < to);
  return {
    todayList: within(today, Infinity).sort((one, other) => other.getTime() - one.getTime()),
    last7dayList: within(today - SEVEN_DAYS, today),
    over7dayList: within(-Infinity, today - SEVEN_DAYS),
  };
}
