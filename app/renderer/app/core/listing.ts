import { shallowReactive, toRaw } from 'vue';
import type { JsonEnvelope, SdkError, SdkReadbale, ServiceRecord } from '@bridge';
import type { FileNode } from '@shared/model/fileNode';

/** How a view lists its folders. */
export interface ListingSource {
  /** Asks for the page that begins at `start`. The answer may come twice. */
  request(folder: FileNode, start: number): SdkReadbale<ServiceRecord | JsonEnvelope>;
  read(answer: ServiceRecord, folder: FileNode): ListingPage;
  failed(error: SdkError): void;
}

export interface ListingPage {
  nodes: FileNode[];
  /** Items that the service counts but does not list. */
  hidden?: number;
  finished: boolean;
}

/**
 * Loads a folder's children page by page; one for each view. It keeps these promises:
 * - The latest wish counts: what an earlier one still brings is dropped.
 * - A second answer takes the place of what the first one brought. Nodes that are known stay the same.
 * - The next page begins where the service's last one ended, whatever was added or removed here.
 * - What was removed here while an answer was on its way does not come back with it.
 *
 * Its own promises settle with the first answer, with the failure, or when the wish is replaced.
 */
export class Listing {
  /** An answer is awaited that the user should see coming. */
  loading = false;
  /** The latest request failed; another one may succeed. */
  hasFailed = false;
  private folder: FileNode | undefined;
  private pages: Page[] = [];

  constructor(
    private readonly source: ListingSource,
    private readonly patience = 60_000,
  ) {
    return shallowReactive(this);
  }

  /** Lists from the start. What the folder still holds is shown until the first answer replaces it. */
  load(folder: FileNode): Promise<void> {
    this.stop();
    this.folder = folder;
    return this.ask(0, folder.getKidNodes());
  }

  /** Lists an emptied folder: for another order, or to show that it is loaded anew. */
  reload(folder: FileNode): Promise<void> {
    const placeholders = folder.getKidNodes().filter((node) => node.isTempcreate());
    folder.removeAll();
    folder.addNodes(placeholders);
    return this.load(folder);
  }

  /** The next page; nothing while one is awaited or when the folder is complete. */
  async loadMore(): Promise<void> {
    if (this.loading || !this.folder || this.folder.isLoadDone()) return;
    if (this.pages.length === 0) await this.load(this.folder);
    else await this.ask(this.endOf(this.pages), []);
  }

  /** Nothing that is still awaited will change the folder. */
  stop(): void {
    for (const page of this.pages) this.settle(page);
    this.pages = [];
    this.folder = undefined;
  }

  private ask(start: number, replaces: FileNode[]): Promise<void> {
    return new Promise((settled) => {
      const timeout = () => this.fail(page, { ret: -1, msg: '请求超时，请稍后重试' });
      const limit = setTimeout(timeout, this.patience);
      const page: Page = { start, nodes: replaces, hidden: 0, corrections: 0, limit, settled };
      this.pages.push(page);
      this.loading = true;
      this.hasFailed = false;
      this.send(page);
    });
  }

  private send(page: Page): void {
    const { start } = page;
    const folder = this.folder!;
    const receive = (answer: ServiceRecord | JsonEnvelope) => {
      if (this.pages.includes(page) && page.start === start) this.receive(page, folder, answer);
    };
    this.source.request(folder, start).then(receive, (error) => this.fail(page, error));
  }

  private receive(page: Page, folder: FileNode, answer: ServiceRecord | JsonEnvelope): void {
    const start = this.endOf(this.pages.slice(0, this.pages.indexOf(page)));
    if (start !== page.start && page.corrections < mostCorrections) {
      // Items ahead of the page have come or gone since it was asked for: it would leave a gap.
      page.corrections += 1;
      page.start = start;
      this.send(page);
      return;
    }
    try {
      this.place(page, folder, this.source.read(parse(answer), folder));
    } catch (error) {
      console.error(error);
      this.fail(page, { ret: -1, msg: '列表加载失败' });
      return;
    }
    this.settle(page);
  }

  private place(page: Page, folder: FileNode, { nodes, hidden = 0, finished }: ListingPage): void {
    const gone = new Set(page.nodes.filter((node) => !isIn(folder, node)).map((node) => node._id));
    const replaced = page.nodes.filter((node) => isIn(folder, node) && !node.isTempcreate());
    const present = nodes.filter((node) => !gone.has(node.getId()));
    page.nodes = folder.replaceNodes(replaced, present);
    page.hidden = hidden;
    page.answered = true;
    const allHidden = this.pages.reduce((sum, each) => sum + each.hidden, 0);
    folder.addHideKidCount(allHidden - folder.getHideKidCount());
    folder.setDirty(false);
    // A page that brings nothing ends the folder, or it would be asked for for ever.
    const isEnd = finished || nodes.length + hidden === 0;
    if (this.pages.at(-1) === page) folder.setLoadDone(isEnd);
  }

  private fail(page: Page, error: SdkError): void {
    if (!this.pages.includes(page)) return;
    this.settle(page);
    this.hasFailed = true;
    if (!page.answered) this.pages = this.pages.filter((each) => each !== page);
    this.source.failed(error);
  }

  private settle(page: Page): void {
    clearTimeout(page.limit);
    page.settled();
    if (this.pages.at(-1) === page) this.loading = false;
  }

  /** Where the service's next page begins, as far as these pages go. */
  private endOf(pages: readonly Page[]): number {
    const folder = this.folder!;
    const present = (page: Page) => page.nodes.filter((node) => isIn(folder, node)).length;
    return pages.reduce((end, page) => end + page.hidden + present(page), 0);
  }
}

interface Page {
  start: number;
  /** What it brought; before its first answer, what that will replace. */
  nodes: FileNode[];
  hidden: number;
  answered?: boolean;
  /** How often its start had to be corrected. */
  corrections: number;
  limit: ReturnType<typeof setTimeout>;
  settled: () => void;
}

const mostCorrections = 3;

function isIn(folder: FileNode, node: FileNode): boolean {
  return toRaw(node)._parent === folder;
}

function parse(answer: ServiceRecord | JsonEnvelope): ServiceRecord {
  return answer.needParse ? (JSON.parse(answer.str) as ServiceRecord) : answer;
}
