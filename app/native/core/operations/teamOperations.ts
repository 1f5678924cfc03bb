/*
 * Offers the team commands of the `teamCalls` table together with two written out by hand. The
 * request space lies in the `caller` passed in, so the same code serves whichever team that caller
 * is set to.
 */
import { teamCalls } from '@protocol/builtCalls';
import type { CommandCaller } from '../commandCaller';
import { SERVER } from '../driveLists';
import { messages, wrap, type NativeRecord } from '../records';
import { messageOperations } from './messageOperations';
import { once, several, type Operations } from './operation';

/** The user's teams, and the members, rights and notices of the caller's one. */
export function teamOperations(caller: CommandCaller): Operations {
  // The table is spread first, so a method written out below replaces a table entry of the same
  // name.
  return {
    ...messageOperations(caller, teamCalls),

    getTeamList: several(async (answer) => {
      const { user_team_data_list } = await caller.call('ZyvoTeamListGet', {});
      answer(wrap(messages.TeamItem, user_team_data_list), true, SERVER);
    }),

    fetchTeamDirListBasicInfo: once(async (message: NativeRecord) => {
      const answer = await caller.call('ZyvoTeamDirBasicInfoBatchGet', message.fields);
      return [new messages.ZyvoTeamDirBasicInfoBatchGetMsgRsp(answer)];
    }),
  };
}
