import { createHash } from 'node:crypto';
import { CommandFailure, coreCodes } from '../coreCodes';
import { SERVER } from '../driveLists';
import { messages, wrap, type NativeRecord } from '../records';
import type { CoreContext } from './coreContext';
import { once, several, type Operations } from './operation';

/** The account, its activity and its team spaces. */
export function accountOperations({ caller }: CoreContext): Operations {
  return {
    fetchTlLoginTicket: once(async (openid: string, uin: number) => {
      const answer = await caller.call('TlLoginTicketGet', { openid, uin });
      return [answer.ticket, answer.key_type];
    }),

    /** Checks the independent password and gives the token that proves it. */
    verifyPassword: once(async (password: string) => {
      const digest = createHash('md5').update(password, 'utf8').digest('hex');
      const request = { pwd_md5: digest, is_get_pwd_token: true };
      return [(await caller.call('PwdVerify', request)).pwd_token];
    }),

    deleteRecentFeedList: once(async (feedIds: number[]) => {
      await caller.call('BatchDelRecentFeedItem', { feed_id_list: feedIds });
      return [];
    }),

    fetchFeedDetail: several(async (answer, feedId: number, version: string, count: number) => {
      const request = { feed_id: feedId, local_version: version, count };
      const { feed_info, finish_flag } = await caller.call('PageGetRecentFeedDetail', request);
      answer(new messages.FeedDetail(feed_info), false, !finish_flag, true, SERVER);
    }),

    getTeamList: several(async (answer) => {
      const { user_team_data_list } = await caller.call('ZyvoTeamListGet', {});
      answer(wrap(messages.TeamItem, user_team_data_list), true, SERVER);
    }),

    /** The team of all following requests; 0 or nothing: none. */
    setTeamUin: once(async (uin: number | string | undefined) => {
      const number = Number(uin || 0);
      if (!Number.isSafeInteger(number) || number < 0) {
        throw new CommandFailure(coreCodes.unreadableRequest);
      }
      caller.setTeamUin(number);
      return [];
    }),

    fetchTeamDirListBasicInfo: once(async (message: NativeRecord) => {
      const answer = await caller.call('ZyvoTeamDirBasicInfoBatchGet', message.fields);
      return [new messages.ZyvoTeamDirBasicInfoBatchGetMsgRsp(answer)];
    }),
  };
}
