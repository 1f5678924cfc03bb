/*
 * Turns account requests into single service commands and passes on the parts of each answer that
 * the callback needs. Nothing is cached here; when a command is rejected, the wrappers from
 * `operation` hand its code and message to the callback.
 */
import { createHash } from 'node:crypto';
import { SERVER } from '../driveLists';
import { messages } from '../records';
import type { CoreContext } from './coreContext';
import { once, several, type Operations } from './operation';

/** The account and its activity. */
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
      // The service says whether the feed is finished, the callback hears whether more follows. A
      // `finish_flag` of true therefore arrives as false, and a missing one as true.
      answer(new messages.FeedDetail(feed_info), false, !finish_flag, true, SERVER);
    }),
  };
}
