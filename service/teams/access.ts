import { resultCodes } from '@protocol';
import { teamOfHead } from '../commands/access';
import type { CommandContext } from '../commands/command';
import { Refusal } from '../refusal';
import { TeamLevel, type Team, type TeamMember } from '../store/teams';

export interface Membership {
  team: Team;
  member: TeamMember;
}

/** The team that the request's head names, when the caller is one of its members. */
export function requireTeam({ store, head, account }: CommandContext): Membership {
  const space = teamOfHead(head) ?? 0;
  const member = store.teams.member(space, account.uin);
  if (!member) throw new Refusal(resultCodes.notInTeam);
  return { team: store.teams.ofSpace(space)!, member };
}

/** The same for what only the creator and the managers may do. */
export function requireManagedTeam(context: CommandContext): Membership {
  const membership = requireTeam(context);
  if (membership.member.level > TeamLevel.manager) throw new Refusal(resultCodes.notAllowed);
  return membership;
}
