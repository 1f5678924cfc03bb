/*
 * Shows an invitation to whoever opens its link and takes the press of its button. A POST by a
 * signed-in visitor runs the acceptance in a commit and then sends the browser on to the same
 * path, whatever came of it; the page shown next works out the standing anew and so tells the
 * outcome. Display and acceptance share `standingOf`, which keeps them from judging by different
 * rules.
 */
import { resultCodes, resultText } from '@protocol';
import { html } from '../site/html';
import { browserAccount } from '../site/webSignIn';
import { joinChoice, showGreeting } from '../site/greeting';
import { showMessage } from '../site/layout';
import { sendOn, type Visit } from '../site/visit';
import type { Store } from '../store';
import type { TeamInvitation } from '../store/teamInvitations';
import { TeamLevel } from '../store/teams';
import { NoticeType, sendNotice } from './notices';

type Standing = 'invited' | 'member' | 'waiting' | 'full' | 'closed';

/** The page of an invitation into a team. Its button lets those who are signed in join, or ask to join. */
export async function showTeamInvitation(visit: Visit): Promise<void> {
  const { core, request, key, url } = visit;
  const { teams, teamInvitations, accounts, commits } = core.store;
  const uin = browserAccount(core, request);
  const invitation = teamInvitations.find(key);
  if (!invitation) return showMessage(visit, 410, resultText(resultCodes.invitationEnded));
  if (uin && request.method === 'POST') {
    // The key is handed over, not the invitation found above: the commit looks it up again, as it
    // may have ended in between.
    await commits.run(() => acceptInvitation(core.store, key, uin));
    return sendOn(visit, url.pathname);
  }
  // Visitors who are not signed in count as invited, so they see neither the full nor the closed
  // message.
  const standing = uin ? standingOf(core.store, invitation, uin) : 'invited';
  if (standing === 'full') return showMessage(visit, 409, resultText(resultCodes.teamFull));
  if (standing === 'closed')
    return showMessage(visit, 403, '你已被移出该团队，请向管理员索取新的邀请');

  const { space, inviter, needs_review } = invitation;
  const greeting = { title: teams.ofSpace(space)!.name, detail: `${teams.count(space)} 位成员` };
  if (!uin || standing === 'invited') {
    const lead = `${teams.member(space, inviter)!.name} 邀请你加入团队`;
    const next = joinChoice(visit, uin !== undefined, needs_review ? '申请加入' : '加入');
    return showGreeting(visit, { ...greeting, lead, next, isDone: false });
  }
  const isMember = standing === 'member';
  showGreeting(visit, {
    ...greeting,
    lead: `${accounts.byUin(uin)!.nickname}，${isMember ? '你已加入团队' : '你的申请已提交'}`,
    isDone: true,
    next: html`<p class="box block">
      ${isMember ? '打开客户端，即可进入团队空间' : '管理员同意后，你就能在客户端进入团队空间'}
    </p>`,
  });
}

function standingOf(store: Store, invitation: TeamInvitation, uin: number): Standing {
  const { teams, teamInvitations, teamNotices } = store;
  const { space, needs_review } = invitation;
  // The order decides which answer wins. A member of a full team is still a member, and somebody
  // with an open request to a team that has filled up since sees that it is full.
  if (teams.member(space, uin)) return 'member';
  if (teamInvitations.isClosedTo(invitation, uin)) return 'closed';
  if (teams.count(space) >= teams.ofSpace(space)!.most_members) return 'full';
  // An open request holds nobody up at an invitation without review: they are still `invited`
  // there and may join at once.
  return needs_review && teamNotices.hasOpenWish(space, uin) ? 'waiting' : 'invited';
}

function acceptInvitation(store: Store, key: string, uin: number): void {
  const invitation = store.teamInvitations.find(key);
  // A second press of the button changes nothing, because the standing is by then `member` or
  // `waiting`.
  if (!invitation || standingOf(store, invitation, uin) !== 'invited') return;
  const { teams, accounts } = store;
  const { space, inviter } = invitation;
  const name = accounts.byUin(uin)!.nickname;
  // Lower numbers mean more power, so the creator is among those told.
  const managers = teams.members(space).filter(({ level }) => level <= TeamLevel.manager);
  const notice = {
    space,
    by: uin,
    to: managers.map((manager) => manager.uin),
    inviter,
    invitation: key,
  };
  // Nobody joins here. The request lives in the notice alone, and it is what makes `standingOf`
  // answer `waiting` from then on.
  if (invitation.needs_review) {
    return sendNotice(store, { ...notice, type: NoticeType.wish, text: `${name}申请加入团队` });
  }
  teams.join(space, uin, inviter, key);
  sendNotice(store, { ...notice, type: NoticeType.joined, text: `${name}加入了团队` });
}
