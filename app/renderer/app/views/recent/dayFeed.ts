import { shallowReactive } from 'vue';
import type { FeedDay, FeedItem } from '@protocol';
import { format } from '@shared/base/format';
import type { ListItem } from '@shared/model/listItem';
import { FeedNode } from './feedNode';

/**
 * The activities of one day. Reactive. In the list it stands for those that are not held yet, so
 * the keyboard stops at it, but it is never selected.
 */
export class DayFeed implements ListItem {
  private readonly time: number;
  private feeds: FeedNode[] = [];
  private localVersion: string;
  private loadDone: boolean;

  constructor(day: FeedDay) {
    this.time = day.day_feed_id ?? 0;
    this.localVersion = day.day_server_version ?? '';
    this.loadDone = !day.has_more;
    const self = shallowReactive(this);
    self.addFeeds(day.feed_items);
    return self;
  }

  getId(): string {
    return String(this.time);
  }
  getFeedTime(): number {
    return this.time;
  }
  getName(): string {
    return format.prettyDate(this.getFeedTime());
  }
  getKidFeeds(): FeedNode[] {
    return this.feeds;
  }

  /** Activities that are held already, and those without an item, are left out. */
  addFeeds(items: FeedItem[] = []): void {
    const held = new Set(this.feeds.map((feed) => feed.getId()));
    const added = items
      .map((item) => new FeedNode(item, this))
      .filter((feed) => feed.getKidNodes().length > 0 && !held.has(feed.getId()));
    this.feeds = [...this.feeds, ...added];
  }
  removeFeeds(feeds: readonly FeedNode[]): void {
    const ids = new Set(feeds.map((feed) => feed.getId()));
    this.feeds = this.feeds.filter((feed) => !ids.has(feed.getId()));
  }

  /**
   * The day was listed anew, and begins with its first activities again. Those that are known stay
   * the same, so that the user loses neither the selection nor a name that is being typed.
   */
  update(newer: DayFeed): void {
    const held = new Map(this.feeds.map((feed) => [feed.getId(), feed]));
    this.feeds = newer.feeds.map((feed) => {
      const known = held.get(feed.getId());
      known?.update(feed);
      return known ?? feed;
    });
    for (const feed of this.feeds) feed.setParent(this);
    this.localVersion = newer.localVersion;
    this.loadDone = newer.loadDone;
  }

  getLocalVersion(): string {
    return this.localVersion;
  }
  setLocalVersion(version: string): void {
    this.localVersion = version;
  }
  isLoadDone(): boolean {
    return this.loadDone;
  }
  setLoadDone(done: boolean): void {
    this.loadDone = done;
  }
  isSelected(): boolean {
    return false;
  }
  setSelected(): void {}
}
