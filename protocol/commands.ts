import type { CommandMessages, ExtReqHead } from './generated/messages';

export type CommandName = keyof CommandMessages;
export type CommandRequest<Name extends CommandName> = CommandMessages[Name]['request'];
export type CommandAnswer<Name extends CommandName> = CommandMessages[Name]['answer'];

/** Whose files a request means: without a team, the user's own. */
export interface RequestSpace {
  bussType?: number;
  teamUin?: number;
}

/** What is not set is not sent. */
export function headOf({ bussType, teamUin }: RequestSpace): ExtReqHead {
  return {
    ...(bussType !== undefined && { buss_type: bussType }),
    zyvo_team_info: teamUin ? { team_uin: teamUin } : {},
  };
}

/** The same text for the same space. */
export function keyOf({ bussType, teamUin }: RequestSpace): string {
  return `${bussType ?? 0}-${teamUin ?? 0}`;
}
