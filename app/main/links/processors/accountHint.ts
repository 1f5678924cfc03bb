/** From then on chat-app account numbers are shown as they are. */
const SHOWN_FROM = 1640966400000;

/** Names a link's account to the user, who is signed in as `own`. */
export function accountHint(uin: string, own: string, now = Date.now()): string {
  if (!isTolliNumber(uin) || now >= SHOWN_FROM) return uin;
  return isTolliNumber(own) ? '其他Tolli账号' : 'Tolli账号';
}

function isTolliNumber(uin: string): boolean {
  return uin.startsWith('28') && uin.length > 12;
}
