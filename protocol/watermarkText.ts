/**
 * What lies over the files of a team: a nickname, and on a line of its own the number of the account,
 * which nobody can change. By the nickname alone a member could pass for another.
 */
export function watermarkText(nickname: string, uin: number | string): string {
  return `${nickname.replace(/\p{Cc}/gu, ' ')}\n${uin}`;
}
