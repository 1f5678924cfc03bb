import type { FeedDay, GetRecentFeedDayDetailMsgRsp } from '@protocol';
import { format } from '@shared/base/format';
import { ItemCollection } from '@shared/model/itemCollection';
import type { ListItem } from '@shared/model/listItem';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { showWhile, tellFailure } from '@shared/ui';
import { Listing, pageLength, type ListingPage, type PagePlace } from '@core/listing';
import { FeedNode } from './feedNode';

const USUAL_PAGE = 20;

/**
 * The activities of one day. Reactive. In the list it stands for those that are not held yet, so
 * the keyboard stops at it, but it is never selected.
 */
export class DayFeed extends ItemCollection<FeedNode> implements ListItem {
  private readonly listing = new Listing<FeedNode, DayFeed>({
    byCursor: true,
    request: (_day, place) => this.page(place),
    failed: tellFailure,
  });

  constructor(private day: FeedDay) {
    super();
    const { nodes, finished } = this.firstPage();
    this.setKidNodes(nodes);
    this.setLoadDone(finished);
  }

  getId(): string {
    return String(this.getFeedTime());
  }
  getFeedTime(): number {
    return this.day.day_feed_id ?? 0;
  }
  getName(): string {
    return format.prettyDate(this.getFeedTime());
  }
  getKidFeeds(): FeedNode[] {
    return this.getKidNodes();
  }

  /** The next activities, for which the user asks. Unlike the list, a day has no sign of its own for them. */
  async loadMore(): Promise<void> {
    const isFirst = this.listing.beganAt < 0;
    if (isFirst) await this.listing.load(this);
    await showWhile(this.nextPage());
  }

  /** The days were listed anew, each with its first activities. It stays as long as it was. */
  update(newer: DayFeed): void {
    this.day = newer.day;
    void this.listing.load(this);
  }

  isSelected(): boolean {
    return false;
  }
  setSelected(): void {}
  isRenaming(): boolean {
    return this.getKidFeeds().some((feed) => feed.isRenaming());
  }

  /** The days may be listed anew at any time, which replaces a page that is under way. */
  private async nextPage(): Promise<void> {
    if (this.listing.comesAnew) await this.listing.settled();
    const { day } = this;
    await this.listing.retry();
    if (this.day !== day) await this.nextPage();
  }

  private async page(place: PagePlace): Promise<ListingPage<FeedNode>> {
    const { cursor, tears } = place;
    // What came with the days is older than the change that tore the list.
    if (!cursor && tears === 0) return this.firstPage();
    const answer = await diskServices('PERSON').fetchDayFeedDetail({
      localVersion: cursor,
      feedId: this.getId(),
      count: pageLength(USUAL_PAGE, place),
    });
    return this.pageOf(answer);
  }

  private firstPage(): ListingPage<FeedNode> {
    const { day_server_version: server_version, ...page } = this.day;
    return this.pageOf({ ...page, server_version });
  }

  /** Activities without an item are left out. */
  private pageOf(page: GetRecentFeedDayDetailMsgRsp): ListingPage<FeedNode> {
    const nodes = (page.feed_items ?? []).map((item) => new FeedNode(item, this));
    return {
      nodes: nodes.filter((feed) => feed.getKidNodes().length > 0),
      finished: !page.has_more,
      cursor: page.server_version,
      state: page.change_mark,
    };
  }
}
