const DAY = 24 * 60 * 60 * 1000;
const SAFE_DAYS = 3;

/** How long the recycle bin still keeps a note. */
export function countdown(clearTime: number, now: number): { text: string; isDangerous: boolean } {
  const days = Math.ceil((clearTime - now) / DAY);
  return { text: days > 0 ? `${days}天` : '不足1小时', isDangerous: days < SAFE_DAYS };
}
