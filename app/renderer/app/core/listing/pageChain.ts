import type { ListItem } from '@shared/model/listItem';

export interface PagePlace {
  start: number;
  /** The version or context that the page before gave; empty for the first. */
  cursor: string;
  /** How many more items the list is to have for now; the page may hold as many. */
  wished: number;
}

export interface ListingPage<Item> {
  nodes: Item[];
  /** Items that the service counts but does not list. */
  hidden?: number;
  finished: boolean;
  /** This computer's memory: what has come since is missing in it. The service's answer follows. */
  isEarly?: boolean;
  /** The version or context with which the next page is asked for. */
  cursor?: string;
}

export interface Page extends Omit<PagePlace, 'wished'> {
  /** Pages are numbered as they are asked for. */
  serial: number;
  /** It was asked to begin with an item that is known. */
  overlaps: boolean;
  answer?: Answer;
}

interface Answer {
  ids: string[];
  /** Each item with all that decides its place in an order. */
  marks: Set<string>;
  hidden: number;
  finished: boolean;
  cursor: string;
}

/** Long lists come in long pages. */
export function pageLength(usual: number, wished: number): number {
  return Math.min(Math.max(usual, wished), 10 * usual);
}

/**
 * The pages of one list, in its order. Offsets shift whenever an item comes, goes or is renamed,
 * here or on another machine. So each page begins with the last item of the one before, and only
 * a page that shares an unchanged item with those ahead of it is known to leave no gap.
 */
export class PageChain {
  private pages: Page[] = [];
  private serial = 0;

  constructor(private readonly byCursor: boolean) {}

  has(page: Page): boolean {
    return this.pages.includes(page);
  }

  drop(page: Page): void {
    this.pages = this.pages.filter((each) => each !== page);
  }

  record(page: Page, { nodes, hidden = 0, finished, cursor = '' }: ListingPage<ListItem>): void {
    if (this.byCursor && page.answer && page.answer.cursor !== cursor) {
      this.pages.length = this.pages.indexOf(page) + 1;
    }
    // A page that leads nowhere ends the list, or it would be asked for for ever.
    const leadsOn = this.byCursor ? cursor && cursor !== page.cursor : nodes.length + hidden > 0;
    page.answer = {
      ids: nodes.map((item) => item.getId()),
      marks: new Set(nodes.map(markOf)),
      hidden,
      finished: finished || !leadsOn,
      cursor,
    };
  }

  /** Page by page, in the service's order. */
  ids(): string[][] {
    return this.pages.map(({ answer }) => answer?.ids ?? []);
  }

  /** How many pages follow each other without a gap, and what comes behind them. */
  survey(): { joined: number; then: 'end' | 'gap' | 'more' } {
    for (const [joined, { answer, overlaps }] of this.pages.entries()) {
      if (!answer) return { joined, then: 'more' };
      const isChecked = overlaps && answer.hidden === 0;
      if (isChecked && !this.sharesWithEarlier(answer, joined)) return { joined, then: 'gap' };
      if (answer.finished) return { joined: joined + 1, then: 'end' };
    }
    return { joined: this.pages.length, then: 'more' };
  }

  /** Adds the page to ask for next: into the first gap, else at the end. */
  extend(): Page {
    const { joined } = this.survey();
    const place = this.placeBetween(this.pages[joined - 1], this.pages[joined]);
    const page = { ...place, serial: ++this.serial };
    this.pages.splice(joined, 0, page);
    return page;
  }

  private sharesWithEarlier({ marks }: Answer, place: number): boolean {
    for (let earlier = place - 1; earlier >= 0; earlier -= 1) {
      for (const mark of marks) if (this.pages[earlier]!.answer!.marks.has(mark)) return true;
    }
    return false;
  }

  /** The younger of the two pages knows better where the gap lies now. */
  private placeBetween(before?: Page, behind?: Page): Omit<Page, 'serial'> {
    if (!before?.answer) return { start: 0, cursor: '', overlaps: false };
    const { ids, hidden, cursor } = before.answer;
    if (behind && behind.serial > before.serial) {
      const start = Math.max(0, behind.start - ids.length - hidden);
      return { start, cursor: start > 0 ? cursor : '', overlaps: start > 0 };
    }
    const overlaps = !this.byCursor && ids.length > 1;
    return { start: before.start + ids.length + hidden - Number(overlaps), cursor, overlaps };
  }
}

function markOf(item: ListItem): string {
  return [item.getId(), item.getName(), item.getModifyTime?.(), item.getSize?.()].join('/');
}
