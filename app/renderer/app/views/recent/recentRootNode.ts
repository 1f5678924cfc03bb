import { ItemCollection } from '@shared/model/itemCollection';
import type { DayFeed } from './dayFeed';
import type { FeedKid, FeedNode } from './feedNode';

/** The days of the recent activity, in the service's order. */
export class RecentRootNode extends ItemCollection<DayFeed> {
  getDayFeeds(): DayFeed[] {
    return this.getKidNodes();
  }

  /** The activities of all days. */
  getKidFeeds(): FeedNode[] {
    return this.getDayFeeds().flatMap((day) => day.getKidFeeds());
  }

  /** A day goes with its last activity. */
  removeFeeds(feeds: readonly FeedNode[]): void {
    const days = new Set(feeds.map((feed) => feed.getParent()));
    for (const day of days) day.removeNodes(feeds);
    this.removeNodes([...days].filter((day) => day.isLoadDone() && !day.getKidFeeds().length));
  }

  /** Takes items out of every activity that concerns them; one goes with its last item. */
  removeItems(items: readonly FeedKid[]): void {
    const feeds = this.getKidFeeds();
    for (const feed of feeds) feed.removeNodes(items);
    this.removeFeeds(feeds.filter((feed) => feed.getKidNodes().length === 0));
  }
}
