/*
 * Lets a team's creator prove control of the team's present phone number in two steps: one command
 * sends a code there, the other checks it and leaves a proof for that user and team. Both pass the
 * same gate first, so level and number are checked anew at each step.
 */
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
export function verifyCommands(core: ServiceCore, proofs: PhoneProofs): SlowCommands {
  const codes = new VerifyCodes(core, '你正在修改团队的手机号，验证码是');
  return {
    async ZyvoTeamVerifyCodeSend(context, request) {
      const { uin, phone } = requirePhone(context, request);
      await codes.send(uin, phone);
      return {};
    },

    async ZyvoTeamVerifyCodeCheck(context, request) {
      const { uin, space, phone } = requirePhone(context, request);
      // Its result goes unused, so only a throw keeps a wrong code from reaching the proof.
      codes.check(uin, phone, request.verify_code);
      codes.used(uin, phone);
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
  // The team's phone is tested on its own, or a team without one could match an equally empty
  // verify_id.
  if (!isKnown || !team.phone || verify_id !== team.phone) {
    throw new Refusal(resultCodes.badRequest);
  }
  return { uin: member.uin, space: team.space, phone: plainReceiver(team.phone) };
}
