/** A count of bytes like "1.5 MB", as the client shows it. */
export function sizeText(bytes: number): string {
  const units = ['B', 'KB', 'MB', 'GB', 'TB'];
  const step = Math.min(units.length - 1, Math.floor(Math.log2(bytes || 1) / 10));
  return `${Math.round((bytes / 1024 ** step) * 100) / 100} ${units[step]}`;
}
