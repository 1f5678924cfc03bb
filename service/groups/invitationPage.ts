/*
 * Shows an invitation into a group and lets a signed-in visitor join. A POST joins and sends the
 * browser on to the same path; any other request gets the page, worded by whether the visitor is
 * already a member. A POST without a signed-in account changes nothing and gets the page as well.
 */
import { html } from '../site/html';
import { browserAccount } from '../site/webSignIn';
import { joinChoice, showGreeting } from '../site/greeting';
import { sendOn, type Visit } from '../site/visit';
import type { Folder } from '../store/folders';

/** The page of an invitation into the group of that top folder. */
export async function showInvitation(visit: Visit, top: Folder, inviter: number): Promise<void> {
  const { core, request, url, key } = visit;
  const { groups, accounts, commits, shares } = core.store;
  const uin = browserAccount(core, request);
  if (uin && request.method === 'POST') {
    await commits.run(() => {
      // Checked within the commit, so an invitation that has ended lets nobody in, and a second
      // POST neither joins twice nor repeats the news.
      if (!shares.byKey(key) || groups.isMember(top.space, uin)) return;
      groups.join(top.space, uin);
      groups.tell(top.space, uin, '加入了共享组');
    });
    return sendOn(visit, url.pathname);
  }
  const isDone = uin !== undefined && groups.isMember(top.space, uin);
  showGreeting(visit, {
    title: top.name,
    lead: isDone
      ? `${accounts.byUin(uin)!.nickname}，你已加入共享组`
      : `${accounts.byUin(inviter)!.nickname} 邀请你加入共享组`,
    detail: `${groups.members(top.space).length} 位成员`,
    isDone,
    next: isDone
      ? html`<p class="box block">打开客户端的“共享组”，即可查看和上传文件</p>`
      : joinChoice(visit, uin !== undefined, '加入'),
  });
}
