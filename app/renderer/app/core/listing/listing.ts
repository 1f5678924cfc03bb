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
 * - A list whose pages show different states begins anew behind what is shown, in longer pages. So no item is
 *   skipped or shown twice, and none is missing in a list that is done.
 * - What was added, renamed or removed here is not undone by an answer that was on its way.
 * - An item stays as it is while its name is being typed, whatever has become of it elsewhere.
 * - A list that comes anew changes only once it reaches as far as what the user had, with all that is selected.
 * - What nobody has asked for moves no item from under the hand that goes for it.
 * - A failure is told once, and scrolling asks again only after a pause.
 *
 * Its own promises settle once what was asked for is shown, with a failure, or when the wish is replaced.
 */
export class Listing<Item extends ListItem, Holder extends ItemHolder<Item>> {
  /** Something is awaited that the user should see coming. */
  loading = false;
  /** Why the latest page did not come; another try may succeed. */
  failure: SdkError | undefined;
  /** When the list that is shown was asked for; what has changed since may be missing in it. */
  beganAt = -Infinity;
  private run: Run<Item, Holder> | undefined;
  /** Settles with whatever happens next. */
  private event: Promise<void> = Promise.resolve();
  private endEvent = () => {};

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
    const held = holder.getKidNodes().length;
    this.run = {
      holder,
      chain: this.newChain(),
      shown: new ShownItems<Item>(holder),
      // What has come meanwhile must not push the last ones out of a list that was whole.
      goal: held * (holder.isLoadDone() ? 2 : 1),
      isAnew: held > 0,
      tears: 0,
      isAsked,
      hasTold: !isAsked,
      pausedUntil: 0,
    };
    this.beganAt = performance.now();
    return this.ask(this.run);
  }

  /** Whether it was the holder's list that was begun last. */
  lists(holder: Holder): boolean {
    return this.run?.holder === holder;
  }

  /** Resolves once nothing is awaited. */
  settled(): Promise<void> {
    return this.until(() => !this.loading);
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
    if (!run.holder.isLoadDone() || this.hasFailed) await this.ask(run);
  }

  /**
   * Lists the rest, also of a list that comes anew meanwhile. Answers whether the service has said that it is
   * whole: a page may fail, and the user may have gone on.
   */
  async loadAll(): Promise<boolean> {
    const holder = this.run?.holder;
    let asked: Run<Item, Holder> | undefined;
    while (this.run && this.run.holder === holder) {
      const { run } = this;
      const isSettled = !(this.loading || this.hasFailed || run.chain.isEarly);
      if (run.holder.isLoadDone() && isSettled) return true;
      if (run !== asked) Object.assign(run, wanted, { goal: Infinity });
      else if (this.hasFailed) return false;
      asked = run;
      void this.loadMore();
      await this.until(() => this.run !== run || !(this.loading || run.chain.isEarly));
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
    this.run?.forgetNaming?.();
    this.run = undefined;
    this.failure = undefined;
    this.tell();
  }

  private async until(isSo: () => boolean): Promise<void> {
    while (!isSo()) await this.event;
  }

  private tell(): void {
    const { run } = this;
    const isComing = run && (run.isAnew || run.chain.isAwaited || run.chain.isTorn);
    this.loading = Boolean(isComing) && !this.hasFailed;
    this.endEvent();
    this.event = new Promise((settled) => (this.endEvent = settled));
  }

  private ask(run: Run<Item, Holder>): Promise<void> {
    const page = run.chain.extend();
    const take = (news: () => void) => {
      if (this.run !== run || !run.chain.has(page)) return;
      try {
        news();
      } catch (error) {
        console.error(error);
        this.fail(run, page, unreadable);
      }
      this.tell();
    };
    const fail = (error: SdkError) => {
      clearTimeout(limit);
      take(() => this.fail(run, page, error));
    };
    const limit = setTimeout(() => fail(timedOut), this.patience);
    const receive = (answer: ListingPage<Item>) => {
      const show = () => take(() => this.receive(run, page, answer));
      if (!answer.isEarly) clearTimeout(limit);
      if (run.isAnew && !run.isAsked && !answer.isEarly) whenHandRests(show);
      else show();
    };
    const { start, cursor } = page;
    // Whoever has come far goes on in longer pages, or a held scroll bar would crawl.
    const wished = Math.max(run.goal - start, start);
    const place = { start, cursor, wished, tears: run.tears };
    this.failure = undefined;
    take(() => unasked(() => this.source.request(run.holder, place)).then(receive, fail));
    return this.until(() => this.run !== run || !this.loading);
  }

  private receive(run: Run<Item, Holder>, page: Page<Item>, answer: ListingPage<Item>): void {
    const goesOn = !page.answer && !run.isAnew;
    const { length } = run.holder.getKidNodes();
    run.chain.record(page, answer);
    this.follow(run, goesOn);
    // A list that doesn't grow gives the user nothing to scroll to, so nobody would ask for more.
    const isStuck = goesOn && page.start > 0 && run.holder.getKidNodes().length <= length;
    if (isStuck && !run.chain.isWhole && !run.chain.isAwaited && !run.isAnew) void this.ask(run);
  }

  /** Shows what has come, unless that isn't enough yet. `goesOn`: it only adds to what is shown. */
  private follow(run: Run<Item, Holder>, goesOn = false): void {
    const { holder, chain, shown } = run;
    // The service's own word may fit, and what is held is newer than this computer's memory.
    if (chain.isEarly && (chain.isTorn || run.isAnew)) return;
    if (chain.isTorn) return this.beginAnew(run);
    const isFar =
      chain.length >= run.goal && reachesAsFar(chain.ids().flat(), holder.getKidNodes());
    run.isAnew = !(goesOn || chain.isWhole || isFar);
    if (run.isAnew) {
      if (!chain.isAwaited && !this.hasFailed) void this.ask(run);
      return;
    }
    shown.show(chain.ids(), chain.takeNews());
    holder.setLoadDone(chain.isWhole);
    if (chain.isWhole) this.failure = undefined;
    if (shown.named) run.forgetNaming ??= this.loadAfterNaming(holder, shown.named);
  }

  /** The list has changed between two pages, which may lack what has moved from one to the other. */
  private beginAnew(run: Run<Item, Holder>): void {
    const isHopeless = run.isAnew && run.tears >= MOST_TEARS;
    run.goal = Math.max(run.goal, run.chain.length);
    // Who only scrolls on hasn't asked for what has come above.
    run.isAsked &&= run.goal === Infinity;
    Object.assign(run, { chain: this.newChain(), isAnew: true, tears: run.tears + 1 });
    run.holder.setLoadDone(false);
    this.beganAt = performance.now();
    if (isHopeless) this.fail(run, run.chain.extend(), unreadable);
    else void this.ask(run);
  }

  private newChain(): PageChain<Item> {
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

  private fail(run: Run<Item, Holder>, page: Page<Item>, error: SdkError): void {
    // What is shown may lack any change: whoever comes back to it has it listed anew.
    this.beganAt = 0;
    if (page.answer) {
      // Without the service there is nothing better.
      page.answer.isEarly = false;
      this.follow(run);
    } else {
      run.chain.drop(page);
      run.pausedUntil = performance.now() + PAUSE_AFTER_FAILURE;
      this.failure = error;
    }
    const isTold = run.hasTold && error.ret !== resultCodes.folderGone;
    run.hasTold = true;
    // What is gone has to be left, whoever has noticed it.
    if (!isTold) this.source.failed(error);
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
    items.slice(-END).some(isListed) && items.every((item) => !item.isSelected() || isListed(item))
  );
}

/** One list, from its first page on. */
interface Run<Item extends ListItem, Holder> {
  holder: Holder;
  chain: PageChain<Item>;
  shown: ShownItems<Item>;
  /** So many items are wished for now: as many as there were, or all of them. */
  goal: number;
  /** It has not yet taken the place of what is held. */
  isAnew: boolean;
  /** So often has the list changed between two pages. */
  tears: number;
  /** The user has asked for whatever it brings. */
  isAsked: boolean;
  hasTold: boolean;
  pausedUntil: number;
  /** No longer waits for the end of a naming. */
  forgetNaming?: () => void;
}

/** By then a page holds millions, unless the service gives no long ones. */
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
