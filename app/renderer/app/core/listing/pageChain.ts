import type { ListItem } from '@shared/model/listItem';

export interface PagePlace {
  start: number;
  /** The version or context that the page before gave; empty for the first. */
  cursor: string;
  /** How many more items the list is to have for now; the page may hold as many. */
  wished: number;
  /** How often the list has changed between two of its pages: then it has to come in fewer ones. */
  tears: number;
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
  /** Another one whenever what is listed has changed. A page without it fits no other. */
  state?: string;
}

export interface Page<Item> {
  start: number;
  cursor: string;
  /** None until the service, or this computer's memory, has given one. */
  answer?: Answer<Item>;
}

interface Answer<Item> {
  ids: string[];
  /** With what is hidden. */
  length: number;
  finished: boolean;
  isEarly: boolean;
  cursor: string;
  state: string | undefined;
  /** Those that are not shown yet. */
  news: readonly Item[];
}

/** Long lists come in long pages, and those that don't stand still in ever longer ones, at last in a single one. */
export function pageLength(usual: number, { wished, tears }: Omit<PagePlace, 'cursor'>): number {
  return Math.min(Math.max(usual, wished), 10 * usual * 4 ** tears);
}

/** The pages of one list. They fit together only if the service, or this computer's copy, cut them from one state. */
export class PageChain<Item extends ListItem> {
  private pages: Page<Item>[] = [];

  /** Positions that a service keeps need no state, as long as nothing moves ahead of them. */
  constructor(private readonly byCursor: boolean) {}

  has(page: Page<Item>): boolean {
    return this.pages.includes(page);
  }

  drop(page: Page<Item>): void {
    this.pages = this.pages.filter((each) => each !== page);
  }

  /** Adds the page to ask for next. */
  extend(): Page<Item> {
    const page = { start: this.length, cursor: this.pages.at(-1)?.answer?.cursor ?? '' };
    this.pages.push(page);
    return page;
  }

  record(
    page: Page<Item>,
    { nodes, hidden = 0, isEarly = false, state, ...answer }: ListingPage<Item>,
  ): void {
    const { cursor = '' } = answer;
    if (this.byCursor && page.answer && page.answer.cursor !== cursor) {
      this.pages.length = this.pages.indexOf(page) + 1;
    }
    const length = nodes.length + hidden;
    // A page that leads nowhere ends the list, or it would be asked for for ever.
    const leadsOn = this.byCursor ? cursor && cursor !== page.cursor : length > 0;
    const finished = answer.finished || !leadsOn;
    const ids = nodes.map((item) => item.getId());
    page.answer = { ids, length, finished, isEarly, cursor, state, news: nodes };
  }

  /** Items up to the end of the last page that has come. */
  get length(): number {
    return this.pages.reduce((sum, { answer }) => sum + (answer?.length ?? 0), 0);
  }

  /** A page is still to come. */
  get isAwaited(): boolean {
    return this.pages.some(({ answer }) => !answer);
  }

  /** The service's own answer to a page is still to come. */
  get isEarly(): boolean {
    return this.pages.some(({ answer }) => answer?.isEarly);
  }

  get isTorn(): boolean {
    const [first, ...others] = this.pages.flatMap(({ answer }) => answer ?? []);
    return others.some(
      ({ state }) => state !== first!.state || !(this.byCursor || state !== undefined),
    );
  }

  get isWhole(): boolean {
    return !this.isAwaited && !this.isTorn && Boolean(this.pages.at(-1)?.answer?.finished);
  }

  /** Page by page, in the service's order. */
  ids(): string[][] {
    return this.pages.map(({ answer }) => answer?.ids ?? []);
  }

  /** The latest word on what has come since the last call. */
  takeNews(): Item[] {
    return this.pages.flatMap(({ answer }) => {
      const news = answer?.news ?? [];
      if (answer) answer.news = [];
      return news;
    });
  }
}
