const HOUR = 60 * 60;
const DAY = 24 * HOUR;
const NO_END = -1;

/** How long a link still holds, by the seconds that are left. Nothing for one without an end. */
export function validityMark(seconds = NO_END): string {
  if (seconds === NO_END) return '';
  if (seconds <= 0) return '已失效';
  return seconds <= DAY
    ? `剩余${Math.ceil(seconds / HOUR)}小时`
    : `剩余${Math.ceil(seconds / DAY)}天`;
}
