/*
 * Gathers the visitors of one link and one type, a page per call of loadMore, and drops what a
 * shifted page repeats or what is newer than the end of the list. Calls during a request or after
 * the last page do nothing.
 */
import { shallowReactive } from 'vue';
import type { ShareVisitor } from '@protocol';
import { unasked } from '@shared/requests/asked';
import { namespace as shareServices } from '@shared/requests/shareServices';
import { tellFailure } from '@shared/ui';

/** What visitors did, as the service numbers it. */
export type VisitorType = 1 | 2 | 3;

/** Those who visited a link, downloaded or uploaded, page by page. Reactive. */
export class VisitorList {
  visitors: ShareVisitor[] = [];
  loading = false;
  loadDone = false;
  /**
   * Counts dropped entries too. With visitors.length as the offset, a page that adds nothing would
   * be requested again and again.
   */
  private received = 0;

  constructor(
    private readonly teamUin: number,
    private readonly shareKey: string,
    private readonly type: VisitorType,
  ) {
    // Callers get the reactive proxy, so methods called on it also write through it.
    return shallowReactive(this);
  }

  async loadMore(): Promise<void> {
    if (this.loading || this.loadDone) return;
    this.loading = true;
    const { shareKey, type } = this;
    try {
      const service = shareServices.ofTeam(this.teamUin);
      const place = { shareKey, type, offset: this.received };
      const page = await unasked(() => service.fetchShareTraceInfoList(place));
      const lists = [page.view_user_list, page.download_user_list, page.upload_user_list];
      // Types count from 1: type 2 reads download_user_list.
      const visitors = lists[type - 1] ?? [];
      this.received += visitors.length;
      // Newest first: whoever came meanwhile has moved the last ones onto this page.
      const known = new Set(this.visitors.map(nameAndTime));
      const last = this.visitors.at(-1)?.op_time ?? Infinity;
      const isNext = (visitor: ShareVisitor) =>
        (visitor.op_time ?? 0) <= last && !known.has(nameAndTime(visitor));
      // A new array, as a push into the old one would go unnoticed by shallowReactive.
      this.visitors = [...this.visitors, ...visitors.filter(isNext)];
      this.loadDone = Boolean(page.finish_flag);
    } catch (error) {
      tellFailure(error);
    }
    // Also reached after a failed request, which leaves the offset as it was, so the next call
    // asks for the same page.
    this.loading = false;
  }
}

const nameAndTime = ({ nickname, op_time }: ShareVisitor) => `${op_time} ${nickname}`;
