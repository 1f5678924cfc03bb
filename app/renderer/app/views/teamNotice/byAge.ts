/*
 * Sorts notices into three ranges of time that meet without a gap or an overlap, at midnight and
 * at seven times 24 hours before it.
 */
import { today } from '@shared/base/today';
import type { NoticeNode } from './noticeNode';

const SEVEN_DAYS = 7 * 24 * 60 * 60 * 1000;

export interface NoticesByAge {
  todayList: NoticeNode[];
  last7dayList: NoticeNode[];
  over7dayList: NoticeNode[];
}

/** Each notice is in one of the lists; today's are sorted, the newest first. */
export function byAge(notices: readonly NoticeNode[], midnight = today()): NoticesByAge {
  // The lower limit belongs to the range, the upper does not. A notice without a time counts as 0
  // and so lands among the oldest.
  const within = (from: number, to: number) =>
    notices.filter((notice) => notice.getTime() >= from && notice.getTime() < to);
  return {
    todayList: within(midnight, Infinity).sort((one, other) => other.getTime() - one.getTime()),
    last7dayList: within(midnight - SEVEN_DAYS, midnight),
    over7dayList: within(-Infinity, midnight - SEVEN_DAYS),
  };
}
