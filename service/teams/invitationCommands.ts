/*
 * Makes team invitations and changes them on behalf of those who manage a team. Making one runs
 * the checks and the storing in a single commit; mail goes out only afterwards, one receiver at a
 * time, so a failed mail leaves the stored invitation in place. Changing one finds it by its key
 * and gives it a new review flag and lifetime. Both take these two values from the request through
 * the helpers at the end.
 */
import { resultCodes, type InviteAttrInfo } from '@protocol';
import type { SlowCommands } from '../commands/command';
import { isMailAddress } from '../outbox';
import type { ServiceCore } from '../part';
import { Refusal } from '../refusal';
import { requireManagedTeam } from './access';
import { checkFreePlaces } from './memberCommands';

const BY_MAIL = 1;
/**
 * Seconds, the unit of `expired_time` in a request; `lifetimeOf` turns them into milliseconds at
 * the very end.
 */
const DAY = 24 * 60 * 60;
const LONGEST_LIFETIME = 30 * DAY;
/** The mail server takes mail, but none for that address. */
const RECEIVER_REFUSED = 'EENVELOPE';
type SendError = Error & { code?: string };

/** The commands by which managers invite people into their team. */
export function invitationCommands(core: ServiceCore): SlowCommands {
  return {
    async ZyvoTeamUserInvite(context, { invite_attr_info: wanted = {}, mail_addr_list = [] }) {
      const { store, address } = context;
      const isByMail = wanted.invite_type === BY_MAIL;
      // A repeated address counts once against the free places and gets one mail. Without mailing
      // the list is empty, so the address check and the sending loop have nothing to do.
      const receivers = isByMail ? [...new Set(mail_addr_list)] : [];
      const { answer, team, member, post } = await store.commits.run(() => {
        const membership = requireManagedTeam(context);
        // Needs its own check, because `every` is true for an empty list.
        if (isByMail && receivers.length === 0) throw new Refusal(resultCodes.badMailAddress);
        if (!receivers.every(isMailAddress)) throw new Refusal(resultCodes.badMailAddress);
        checkFreePlaces(store, membership.team, receivers.length);
        const { space } = membership.team;
        const { uin } = membership.member;
        const post = core.outbox.postFor(uin, receivers.length);
        const lifetime = lifetimeOf(wanted);
        const made = store.teamInvitations.add(space, uin, needsReview(wanted), lifetime);
        const answer = { invite_key: made, invite_url: `${address}/invite/${made}` };
        if (!isByMail) context.keepAnswer(answer);
        return { ...membership, answer, post };
      });
      const subject = `${member.name}邀请你加入团队“${team.name}”`;
      const refused: string[] = [];
      for (const to of receivers) {
        const text = `${subject}。\n\n打开链接即可加入：\n${answer.invite_url}`;
        // A refused address is noted and the loop goes on. Any other error leaves through the
        // catch and ends the loop, so later receivers get no mail.
        await post.sendMail({ to: [to], subject, text }).catch((error: SendError) => {
          core.log(`An invitation was not taken: ${error.message}`);
          // The next one would fare no better where the server itself is the trouble.
          if (error.code !== RECEIVER_REFUSED) throw new Refusal(resultCodes.mailNotSent);
          refused.push(to);
        });
      }
      if (refused.length > 0) {
        // With one of three refused, the text adds that the others were sent theirs; with all
        // refused it must not say so.
        const others = refused.length < receivers.length ? '，其他人的邀请已发送' : '';
        throw new Refusal(resultCodes.mailNotSent, `无法寄到 ${refused.join('、')}${others}`);
      }
      return { ...answer, is_held: isByMail && core.outbox.holdsMail };
    },

    ZyvoTeamUserInviteModify: (context, { invite_key = '', invite_attr_info: wanted = {} }) =>
      context.store.commits.run(() => {
        const { teamInvitations } = context.store;
        const { team } = requireManagedTeam(context);
        const invitation = teamInvitations.find(invite_key);
        // An unknown key fails here too, since `undefined` differs from the team's space. Another
        // team's invitation therefore gets the same answer as none.
        if (invitation?.space !== team.space) throw new Refusal(resultCodes.invitationEnded);
        teamInvitations.change(invitation, needsReview(wanted), lifetimeOf(wanted));
        return {};
      }),
  };
}

const needsReview = ({ need_review = false }: InviteAttrInfo) => need_review;

/** Milliseconds; the request names seconds. */
function lifetimeOf({ expired_time }: InviteAttrInfo): number {
  // Missing or 0 gives one day, 86,400,000 ms; a request for 40 days is cut to 30.
  return Math.min(expired_time || DAY, LONGEST_LIFETIME) * 1000;
}
