import { namespace } from '@shared/base/console';
import { failureText } from '@shared/base/failureText';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { zvToast } from '@shared/ui';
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
      zvToast.error(failureText(error));
    },
  });
}

/** Adds the day's next activities. */
export function nextPageOfDay(day: DayFeed): Promise<void> {
  return nextPage(day, async (localVersion) => {
    const page = await diskServices('PERSON').fetchDayFeedDetail({
      localVersion,
      feedId: day.getId(),
    });
    const add = () => day.addFeeds(page.feed_items);
    return { add, isLast: !page.has_more, version: page.server_version };
  });
}

/** Adds the activity's next items. */
export function nextPageOfFeed(feed: FeedNode): Promise<void> {
  return nextPage(feed, async (localVersion) => {
    const page = await diskServices('PERSON').fetchFeedDetailList({
      localVersion,
      loadType: LOAD_TYPE,
      feedId: Number(feed.getId()),
      count: ITEMS_OF_PAGE,
    });
    const add = () => feed.addDetailNodes(page.feed_info);
    return { add, isLast: page.finish_flag, version: page.server_version };
  });
}

interface Page {
  add: () => void;
  isLast?: boolean;
  version?: string;
}

const awaited = new WeakMap<object, Promise<void>>();

/** One request for a holder at a time: who asks meanwhile waits for the same page. */
function nextPage(
  holder: DayFeed | FeedNode,
  request: (version: string) => Promise<Page>,
): Promise<void> {
  const load = async () => {
    if (holder.isLoadDone()) return;
    const asked = holder.getLocalVersion();
    const { add, isLast, version = '' } = await request(asked);
    const wasListedAnew = holder.getLocalVersion() !== asked;
    if (wasListedAnew) return;
    add();
    // A page that leads nowhere is the last, or it would be asked for for ever.
    holder.setLoadDone(isLast || !version || version === asked);
    holder.setLocalVersion(version);
  };
  if (!awaited.has(holder))
    awaited.set(
      holder,
      load().finally(() => awaited.delete(holder)),
    );
  return awaited.get(holder)!;
}
