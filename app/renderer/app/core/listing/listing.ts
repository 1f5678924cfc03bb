import { shallowReactive, watch } from 'vue';
import type { SdkError, SdkReadbale } from '@bridge';
import { resultCodes } from '@protocol/resultCodes';
import type { ItemHolder, ListItem } from '@shared/model/listItem';
import { unasked } from '@shared/requests/asked';
import { whenHandRests } from './movingHand';
import { PageChain, type ListingPage, type Page, type PagePlace } from './pageChain';
import { ShownItems } from './shownItems';

/** How a view lists its folders, or whatever else holds its items. */
export interface ListingSource<Item, Holder> {
  /** The service goes on from a version or context, not from an offset. */
  byCursor?: boolean;
  /** Asks for one page. The answer may come twice. */
  request(holder: Holder, place: PagePlace): SdkReadbale<ListingPage<Item>>;
  failed(error: SdkError): void;
}

/**
 * Loads a list page by page; one for each view. It keeps these promises:
 * - The latest wish counts: what an earlier one still brings is dropped.
 * - A second answer takes the place of what the first one brought. Items that are known stay the same.
 * - No item is skipped or shown twice, whatever comes, goes or is renamed between two pages.
 * - What was added, renamed or removed here is not undone by an answer that was on its way.
 * - An item stays as it is while its name is being typed, whatever has become of it elsewhere.
 * - A list that is listed anew changes only once as much has come, without a gap, as the user had.
 * - What nobody has asked for moves no item from under the hand that goes for it.
 * - A failure is told once, and scrolling asks again only after a pause.
 *
 * Its own promises settle with the first answer, with the failure, or when the wish is replaced.
 */
export class Listing<Item extends ListItem, Holder extends ItemHolder<Item>> {
  /** An answer is awaited that the user should see coming. */
  loading = false;
  /** Why the latest page did not come; another try may succeed. */
  failure: SdkError | undefined;
  /** When the list that is shown was asked for; what has changed since may be missing in it. */
  beganAt = -Infinity;
  private run: Run<Item, Holder> | undefined;
  private endWait = () => {};
  /** Settles with the page that is awaited. */
  private underWay: Promise<void> = Promise.resolve();
  private endWord = () => {};
  /** Settles with the service's own answer to that page, which may follow an early one. */
  private word: Promise<void> = Promise.resolve();

  constructor(
    private readonly source: ListingSource<Item, Holder>,
    private readonly patience = 60_000,
  ) {
    return shallowReactive(this);
  }

  get hasFailed(): boolean {
    return this.failure !== undefined;
  }

  /**
   * The list is on its way to take the place of what is held. Whoever tells of one change after the other
   * waits for it, or it would never come.
   */
  get comesAnew(): boolean {
    return this.loading && Boolean(this.run?.isAnew);
  }

  /**
   * Lists from the start. What is still held is shown until as much has come anew. Who hasn't asked for it, but
   * only comes back to the list, isn't told when it fails.
   */
  load(holder: Holder, isAsked = true): Promise<void> {
    this.stop();
    const chain = this.newChain();
    const shown = new ShownItems<Item>(holder);
    // What has come meanwhile must not push the last ones out of a list that was whole.
    const goal = holder.getKidNodes().length * (holder.isLoadDone() ? 2 : 1);
    this.beganAt = performance.now();
    const fresh = {
      arrived: [],
      unwished: 0,
      tears: 0,
      pausedUntil: 0,
      isAsked,
      hasTold: !isAsked,
    };
    this.run = { holder, chain, shown, goal, isAnew: goal > 0, ...fresh };
    return this.ask(this.run);
  }

  /** Whether it was the holder's list that was begun last. */
  lists(holder: Holder): boolean {
    return this.run?.holder === holder;
  }

  /** Resolves once no answer is awaited. */
  async settled(): Promise<void> {
    while (this.loading) await this.underWay;
  }

  /** Empties the list first: for another order, or to show that it is loaded anew. */
  reload(holder: Holder): Promise<void> {
    const placeholders = holder.getKidNodes().filter((item) => item.isTempcreate?.());
    holder.removeAll();
    holder.setKidNodes(placeholders);
    return this.load(holder);
  }

  /** The next page; nothing while one is awaited, soon after a failure, or at the list's end. */
  async loadMore(): Promise<void> {
    const { run } = this;
    if (!run || this.loading || performance.now() < run.pausedUntil) return;
    if (run.holder.isLoadDone() && !this.hasFailed) return;
    // A list that is wished for whole must not begin anew for ever.
    if (run.goal < Infinity) run.tears = 0;
    run.unwished = 0;
    await this.ask(run);
    // What has changed meanwhile makes it begin anew.
    if (this.comesAnew) await this.settled();
  }

  /**
   * Lists the rest, also of a list that comes anew meanwhile. Answers whether it is whole: a page may
   * fail, and the user may have gone on.
   */
  async loadAll(): Promise<boolean> {
    const holder = this.run?.holder;
    let asked: Run<Item, Holder> | undefined;
    while (this.run && this.run.holder === holder) {
      const { run } = this;
      const isWhole = run.holder.isLoadDone();
      if (isWhole && !run.chain.isEarly) return true;
      if (run !== asked) Object.assign(run, wanted, { goal: Infinity, tears: 0 });
      // It has failed, or given up as too much is on the move.
      else if (this.hasFailed || (run.isAnew && !this.loading)) return false;
      asked = run;
      await (this.loading ? this.underWay : isWhole ? this.word : this.loadMore());
    }
    return false;
  }

  /** The user asks for the page that failed. */
  retry(): Promise<void> {
    if (this.run) Object.assign(this.run, wanted);
    return this.loadMore();
  }

  /** Nothing that is still awaited will change the list. */
  stop(): void {
    this.endWait();
    this.endWord();
    this.run?.forgetNaming?.();
    this.run = undefined;
    this.failure = undefined;
  }

  private ask(run: Run<Item, Holder>): Promise<void> {
    const page = run.chain.extend();
    const isWanted = () => this.run === run && run.chain.has(page);
    let early: ListingPage<Item> | undefined;
    const fail = (error: SdkError) => {
      if (!isWanted()) return;
      if (early) this.receive(run, page, { ...early, isEarly: false });
      this.fail(run, page, error);
    };
    const guarded = (work: () => void) => {
      try {
        if (isWanted()) work();
      } catch (error) {
        console.error(error);
        fail(unreadable);
      }
    };
    this.endWord();
    const limit = setTimeout(() => fail(timedOut), this.patience);
    this.word = new Promise((settled) => {
      this.endWord = () => {
        clearTimeout(limit);
        settled();
      };
    });
    this.underWay = new Promise((settled) => {
      run.awaited = page;
      this.loading = true;
      this.failure = undefined;
      this.endWait = () => {
        this.loading = false;
        settled();
      };
      const receive = (answer: ListingPage<Item>) => {
        // The list that is held is newer, and would lose what has come since, with its selection.
        early = answer.isEarly && run.isAnew ? answer : undefined;
        if (early) return;
        const show = () => guarded(() => this.receive(run, page, answer));
        if (run.isAnew && !run.isAsked) whenHandRests(show);
        else show();
      };
      const { start, cursor } = page;
      // Whoever has come far goes on in longer pages, or a held scroll bar would crawl.
      const wished = Math.max(run.goal - start, start);
      const place = { start, cursor, wished, tears: run.tears };
      guarded(() => unasked(() => this.source.request(run.holder, place)).then(receive, fail));
    });
    return this.underWay;
  }

  private receive(run: Run<Item, Holder>, page: Page, answer: ListingPage<Item>): void {
    const { holder, chain, shown } = run;
    const isFirstAnswer = !page.answer;
    const countBefore = holder.getKidNodes().length;
    chain.record(page, answer);
    run.arrived.push(...answer.nodes);
    const then = chain.survey();
    if (then === 'torn') {
      // What the service says itself may fit.
      if (!chain.isEarly) this.beginAnew(run);
      return;
    }
    // A second answer may know of so much that is new that it ends ahead of what the user sees.
    const isShown =
      then === 'end' ||
      (isFirstAnswer && !run.isAnew) ||
      reachesAsFar(chain.ids().flat(), holder.getKidNodes());
    run.isAnew = !isShown;
    if (isShown) {
      shown.show(chain.ids(), run.arrived.splice(0));
      holder.setLoadDone(then === 'end');
      if (shown.named) run.forgetNaming ??= this.loadAfterNaming(holder, shown.named);
    }
    if (run.awaited!.answer || !chain.has(run.awaited!)) this.endWait();
    if (!chain.isEarly) this.endWord();
    if (then === 'end') this.failure = undefined;
    if (then === 'end' || this.loading || this.hasFailed) return;

    // A list that doesn't grow gives the user nothing to scroll to, so nobody would ask for more.
    const isStuck = isFirstAnswer && page.start > 0 && holder.getKidNodes().length <= countBefore;
    if (!isShown) void this.ask(run);
    else if (isStuck && ++run.unwished <= MOST_UNWISHED_PAGES) void this.ask(run);
    else if (isStuck) this.failure = unreadable;
  }

  /** The list has changed between two pages, which may lack what has moved from one to the other. */
  private beginAnew(run: Run<Item, Holder>): void {
    run.goal = Math.max(run.goal, run.chain.length);
    Object.assign(run, { chain: this.newChain(), arrived: [], isAnew: true });
    run.holder.setLoadDone(false);
    this.beganAt = performance.now();
    this.endWait();
    if (++run.tears <= MOST_TEARS) void this.ask(run);
    // What is held stays, and is listed anew when the user comes back.
    else this.beganAt = 0;
  }

  private newChain(): PageChain {
    return new PageChain(this.source.byCursor ?? false);
  }

  /** What the service says of the item counts again. A new name goes its own way, as any change made here. */
  private loadAfterNaming(holder: Holder, item: Item): () => void {
    const name = item.getName();
    return watch(
      () => item.isRenaming!(),
      (isRenaming) => {
        if (!isRenaming && item.getName() === name) void this.load(holder);
      },
    );
  }

  private fail(run: Run<Item, Holder>, page: Page, error: SdkError): void {
    // What is shown may lack any change: whoever comes back to it has it listed anew.
    this.beganAt = 0;
    this.endWord();
    if (page.answer) page.answer.isEarly = false;
    const { awaited } = run;
    // Without the service's word on the former page nobody knows whether this one fits.
    if (this.loading && awaited?.answer)
      this.fail(run, Object.assign(awaited, { answer: undefined }), error);
    else if (!page.answer) {
      run.chain.drop(page);
      run.pausedUntil = performance.now() + PAUSE_AFTER_FAILURE;
      this.failure = error;
      this.endWait();
    }
    // What is gone has to be left, whoever has noticed it.
    if (!run.hasTold || error.ret === resultCodes.folderGone) this.source.failed(error);
    run.hasTold = true;
  }
}

/**
 * Whether the user keeps as much as is held, its end and all that is selected. Some may have gone
 * elsewhere, or to the front: none is looked for for ever.
 */
function reachesAsFar(ids: string[], held: readonly ListItem[]): boolean {
  const listed = new Set(ids);
  const items = held.filter((item) => !item.isTempcreate?.());
  if (items.length === 0 || listed.size >= 2 * items.length + MOST_NEW) return true;
  const isListed = (item: ListItem) => listed.has(item.getId());
  return (
    listed.size >= items.length &&
    items.slice(-END).some(isListed) &&
    items.every((item) => !item.isSelected() || isListed(item))
  );
}

/** One list, from its first page on. */
interface Run<Item extends ListItem, Holder> {
  holder: Holder;
  chain: PageChain;
  shown: ShownItems<Item>;
  /** What has come and is not shown yet. */
  arrived: Item[];
  /** The page that was asked for last; no other is without an answer. */
  awaited?: Page;
  /** So many items are wished for now: as many as there were, or all of them. */
  goal: number;
  /** It has not yet taken the place of what was held before. */
  isAnew: boolean;
  /** Pages asked for since the user's last wish, to pass what isn't shown. */
  unwished: number;
  /** So often has the list changed between two pages since then. */
  tears: number;
  pausedUntil: number;
  /** The user has asked for it. */
  isAsked: boolean;
  hasTold: boolean;
  /** No longer waits for the end of a naming. */
  forgetNaming?: () => void;
}

const MOST_UNWISHED_PAGES = 100;
/** By then a page holds millions. */
const MOST_TEARS = 6;
/** So many may have come ahead of what the user sees, such as the pictures of a journey. */
const MOST_NEW = 3000;
/** So many items tell where the end of a list is now. */
const END = 10;
/** The user asks for what has not come. */
const wanted = { pausedUntil: 0, isAsked: true, hasTold: false };
const PAUSE_AFTER_FAILURE = 5000;
const timedOut = { ret: -1, msg: '请求超时，请稍后重试' };
const unreadable = { ret: -1, msg: '列表加载失败' };
