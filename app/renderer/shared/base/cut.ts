/** The first `length` characters. No emoji is halved: half of one shows as "�" and could not be sent. */
export function cut(text: string, length: number): string {
  return text.slice(0, length).replace(/[\ud800-\udbff]$/, '');
}
