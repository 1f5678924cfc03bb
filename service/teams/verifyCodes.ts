import { resultCodes } from '@protocol';
import type { CommandContext, SlowCommands } from '../commands/command';
import { plainReceiver, VerifyCodes } from '../outbox';
import type { ServiceCore } from '../part';
import { Refusal } from '../refusal';
import { TeamLevel } from '../store/teams';
import { requireTeam } from './access';
import type { PhoneProofs } from './phoneProofs';

const CHANGE_OF_PHONE = 1002;
const BY_TEXT_MESSAGE = 1;

interface Receiver {
  business_id?: number;
  verify_way?: number;
  verify_id?: string;
}

/** By these a team's creator shows that its present phone number is theirs, before they change it. */
export function verifyCommands({ outbox, now }: ServiceCore, proofs: PhoneProofs): SlowCommands {
  const codes = new VerifyCodes(now);
  return {
    async ZyvoTeamVerifyCodeSend(context, request) {
      const { purpose, phone } = requirePhone(context, request);
      const code = codes.issue(purpose);
      if (!code) throw new Refusal(resultCodes.verifyCodeTooSoon);
      const text = `【Zyvo】你正在修改团队的手机号，验证码是 ${code}，10分钟内有效。请勿告诉他人。`;
      try {
        await outbox.sendText(phone, text);
      } catch (error) {
        codes.used(purpose);
        throw error;
      }
      return {};
    },

    async ZyvoTeamVerifyCodeCheck(context, request) {
      const { purpose, uin, space } = requirePhone(context, request);
      if (!codes.check(purpose, request.verify_code ?? '')) {
        throw new Refusal(resultCodes.wrongVerifyCode);
      }
      codes.used(purpose);
      proofs.give(uin, space);
      return {};
    },
  };
}

/** Codes go to the team's own number only. */
function requirePhone(context: CommandContext, { business_id, verify_way, verify_id }: Receiver) {
  const { team, member } = requireTeam(context);
  if (member.level !== TeamLevel.creator) throw new Refusal(resultCodes.notAllowed);
  const isKnown = business_id === CHANGE_OF_PHONE && verify_way === BY_TEXT_MESSAGE;
  if (!isKnown || !team.phone || verify_id !== team.phone) {
    throw new Refusal(resultCodes.badRequest);
  }
  const { space, phone } = team;
  return { uin: member.uin, space, phone, purpose: `${member.uin} ${plainReceiver(phone)}` };
}
