/*
 * Fetches the days of the recent view and the further items of a single activity, both by cursor.
 * The days go through a `Listing`, which keeps their cursor; an activity keeps its own as its
 * local version, which each request sends and the answer replaces until the activity is marked as
 * done.
 */
import { namespace } from '@shared/base/console';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { tellFailure } from '@shared/ui';
import { Listing } from '@core/listing';
import { DayFeed } from './dayFeed';
import type { FeedNode } from './feedNode';
import type { RecentRootNode } from './recentRootNode';

const logger = namespace('recent');
const LOAD_TYPE = 1;
const ITEMS_OF_PAGE = 100;

export function daysListing(): Listing<DayFeed, RecentRootNode> {
  return new Listing<DayFeed, RecentRootNode>({
    byCursor: true,
    async request(_root, { cursor }) {
      const page = await diskServices('PERSON').fetchDayFeedList({
        localVersion: cursor,
        loadType: LOAD_TYPE,
      });
      const nodes = (page.feed_list ?? []).map((day) => new DayFeed(day));
      logger.log(`loadDaysFeeds commit items: ${nodes.length}`);
      return { nodes, finished: Boolean(page.finish_flag), cursor: page.server_version };
    },
    failed(error) {
      logger.error(`loadDaysFeeds error: ${error.msg}`);
      tellFailure(error);
    },
  });
}

const awaited = new WeakMap<FeedNode, Promise<void>>();

/** Adds the activity's next items. One request at a time: who asks meanwhile waits for the same page. */
export function nextPageOfFeed(feed: FeedNode): Promise<void> {
  // The entry goes when the request ends, failed or not, so a later call can try again.
  const page = awaited.get(feed) ?? load(feed).finally(() => awaited.delete(feed));
  awaited.set(feed, page);
  return page;
}

async function load(feed: FeedNode): Promise<void> {
  if (feed.isLoadDone()) return;
  const asked = feed.getLocalVersion();
  const page = await diskServices('PERSON').fetchFeedDetailList({
    localVersion: asked,
    loadType: LOAD_TYPE,
    feedId: Number(feed.getId()),
    count: ITEMS_OF_PAGE,
  });
  const version = page.server_version ?? '';
  // `update` may have replaced the items and the version while the request was under way. The page
  // then continues a list that is gone, so it is dropped and the cursor stays as `update` set it.
  const wasListedAnew = feed.getLocalVersion() !== asked;
  if (wasListedAnew) return;
  feed.addDetailNodes(page.feed_info);
  // A page that leads nowhere is the last, or it would be asked for for ever.
  feed.setLoadDone(page.finish_flag || !version || version === asked);
  feed.setLocalVersion(version);
}
