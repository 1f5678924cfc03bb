import { resultCodes, resultText } from '@protocol';
import { html } from '../pages/html';
import { browserAccount } from '../pages/webSignIn';
import { showGreeting, signInChoice } from '../site/greeting';
import { showMessage } from '../site/layout';
import type { Visit } from '../site/visit';
import type { Folder } from '../store/folders';

/**
 * The page of an invitation into the group of that top folder. A visitor who is signed in joins by
 * opening it. It holds only as long as whoever gave it is a member.
 */
export async function showInvitation(visit: Visit, top: Folder, inviter: number): Promise<void> {
  const { core, request } = visit;
  const { groups, accounts, commits } = core.store;
  const uin = browserAccount(core, request);
  const holds = await commits.run(() => {
    if (!groups.isMember(top.space, inviter)) return false;
    if (uin && !groups.isMember(top.space, uin)) {
      groups.join(top.space, uin);
      groups.tell(top.space, uin, '加入了共享组');
    }
    return true;
  });
  if (!holds) return showMessage(visit, 410, resultText(resultCodes.invitationEnded));

  showGreeting(visit, {
    title: top.name,
    lead: uin
      ? `${accounts.byUin(uin)!.nickname}，你已加入共享组`
      : `${accounts.byUin(inviter)!.nickname} 邀请你加入共享组`,
    detail: `${groups.members(top.space).length} 位成员`,
    isDone: Boolean(uin),
    next: uin
      ? html`<p class="box block">打开客户端的“共享组”，即可查看和上传文件</p>`
      : signInChoice(visit, '加入'),
  });
}
