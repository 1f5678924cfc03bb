import { shallowReactive } from 'vue';
import type { ShareVisitor } from '@protocol';
import { failureText } from '@shared/base/failureText';
import { namespace as shareServices } from '@shared/requests/shareServices';
import { zvToast } from '@shared/ui';

/** What visitors did, as the service numbers it. */
export type VisitorType = 1 | 2 | 3;

/** Those who visited a link, downloaded or uploaded, page by page. Reactive. */
export class VisitorList {
  visitors: ShareVisitor[] = [];
  loading = false;
  loadDone = false;

  constructor(
    private readonly teamUin: number,
    private readonly shareKey: string,
    private readonly type: VisitorType,
  ) {
    return shallowReactive(this);
  }

  async loadMore(): Promise<void> {
    if (this.loading || this.loadDone) return;
    this.loading = true;
    const { shareKey, type } = this;
    try {
      const offset = this.visitors.length;
      const page = await shareServices
        .ofTeam(this.teamUin)
        .fetchShareTraceInfoList({ shareKey, type, offset });
      const lists = [page.view_user_list, page.download_user_list, page.upload_user_list];
      this.visitors = [...this.visitors, ...(lists[type - 1] ?? [])];
      this.loadDone = Boolean(page.finish_flag);
    } catch (error) {
      zvToast.error(failureText(error));
    }
    this.loading = false;
  }
}
