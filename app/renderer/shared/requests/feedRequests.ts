/*
 * Builds the calls for recent activity on top of a given service. Each one renames its options to
 * the fields of the command and returns what `send` returns; nothing is kept between calls.
 */
import type { BaseService } from './baseService';

/** The user's recent activity. */
export function feedRequests(service: BaseService) {
  return {
    fetchFeedDetailList(options: {
      localVersion?: string;
      loadType?: number;
      feedId?: number;
      count?: number;
    }) {
      return service.send('PageGetRecentFeedDetail', {
        local_version: options.localVersion,
        load_type: options.loadType,
        feed_id: options.feedId,
        count: options.count,
      });
    },

    fetchDayFeedList(options: { localVersion?: string; loadType?: number }) {
      return service.send('GetRecentFeedDayList', {
        local_version: options.localVersion,
        load_type: options.loadType,
      });
    },

    // `feedId` is a string here and goes out as `day_feed_id`, unlike the numeric `feed_id` of
    // `fetchFeedDetailList`.
    fetchDayFeedDetail(options: { localVersion?: string; feedId: string; count?: number }) {
      return service.send('GetRecentFeedDayDetail', {
        local_version: options.localVersion,
        day_feed_id: options.feedId,
        count: options.count,
      });
    },

    // Takes a list even for one entry: 7 goes out as `[7]`.
    deleteFeed({ feedIds }: { feedIds: number[] }) {
      return service.send('BatchDelRecentFeedItem', {
        feed_id_list: feedIds,
      });
    },
  };
}
