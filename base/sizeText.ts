/**
 * Scales a byte count by powers of 1024 and names the unit.
 */
const units = ['B', 'KB', 'MB', 'GB', 'TB'];

/** A count of bytes like "1.5 MB". */
export function sizeText(bytes: number, digits = 2): string {
  const whole = Number.isFinite(bytes) ? Math.floor(bytes) : 0;
  let unit = 0;
  while (unit < units.length - 1 && whole >= 1024 ** (unit + 1)) unit += 1;
  // Number drops closing zeros: 1536 bytes give "1.50", shown as "1.5 KB".
  return `${Number((whole / 1024 ** unit).toFixed(digits))} ${units[unit]}`;
}
