import type { FeedDetail } from '@protocol';
import { SERVER } from '@native/api/core';
import type { SDKRequest } from './sdkRequest';

/** Recent activity. */
export class FeedInvoker {
  constructor(readonly sdk_: SDKRequest) {}

  deleteRecentFeedList(feedIds: unknown): Promise<unknown[]> {
    return this.sdk_.invoke('deleteRecentFeedList', feedIds);
  }

  /** With `greedy` the first final answer of the server, else the first answer of all. */
  fetchFeedDetail(
    feedId: unknown,
    localVersion: unknown,
    count: unknown,
    greedy?: boolean,
  ): Promise<{
    feed_info: FeedDetail;
    no_update: boolean;
    finish_flag: 0 | 1;
    server_version: '';
  }> {
    return new Promise((resolve, reject) => {
      const args = [feedId, localVersion, count] as const;
      this.sdk_.invokeCallback('fetchFeedDetail', ...args, (error, answer) => {
        if (!answer) return reject(error);
        const [feed, noUpdate, more, finished, source] = answer;
        if (greedy && !(finished && source === SERVER)) return;
        resolve({
          feed_info: feed.toJsObject(),
          no_update: noUpdate,
          finish_flag: more ? 0 : 1,
          server_version: '',
        });
      });
    });
  }
}
