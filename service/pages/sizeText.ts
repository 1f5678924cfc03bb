/** A count of bytes like "1.5 MB". */
export function sizeText(bytes: number): string {
  const units = ['B', 'KB', 'MB', 'GB', 'TB'];
  const step = Math.min(units.length - 1, Math.floor(Math.log2(bytes || 1) / 10));
  const size = bytes / 1024 ** step;
  return `${size.toFixed(step > 0 && size < 100 ? 1 : 0)} ${units[step]}`;
}
