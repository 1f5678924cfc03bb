import type { SdkError } from '@bridge';
import { resultCodes } from '@protocol/resultCodes';
import { pause } from '@shared/base/pause';
import type { FileNode } from '@shared/model/fileNode';
import { ItemCollection } from '@shared/model/itemCollection';
import type { SearchService } from '@shared/requests/searchService';
import { Listing, pageLength, type ListingPage, type PagePlace } from '@core/listing';
import { SearchFileNode, searchNodeOf, type SearchNode } from './searchNodes';

export const SearchType = { name: 0, ocr: 8, tag: 9, text: 10 } as const;
export type SearchType = (typeof SearchType)[keyof typeof SearchType];

export interface Search {
  service: SearchService;
  keyword: string;
  location: number;
  /** The first page of a type did not come. */
  failed(error: SdkError): void;
}

/** The service itself waits a while before it says so, and reads slowly on a busy machine. */
const MOST_REPEATS = 12;
const PAUSE_BEFORE_REPEAT = 500;
/** The service's first page is shorter: whoever pages on may want them all. */
const LATER_PAGE = 200;
const UNREAD = '部分文档仍在读取，稍后再次搜索可找到更多';

/** The hits of one type of search. A new search replaces the one that runs and gets none of its hits. */
export class HitList extends ItemCollection<SearchNode> {
  /** The hits of the first page. */
  firstPageSize = 0;
  /** Why hits of this type may be missing. */
  lack = '';
  private total = 0;
  private search: Search | undefined = undefined;
  readonly listing = new Listing<SearchNode, HitList>({
    byCursor: true,
    request: (_list, place) => this.page(this.search!, place),
    failed: (error) => this.getKidNodes().length === 0 && this.search?.failed(error),
  });

  constructor(private readonly type: SearchType) {
    super();
  }

  /** Settles with the first page or its failure. */
  start(search: Search): Promise<void> {
    this.reset();
    this.search = search;
    return this.listing.load(this);
  }

  reset(): void {
    this.listing.stop();
    this.removeAll();
    this.search = undefined;
    this.lack = '';
    this.total = this.firstPageSize = 0;
  }

  /** Also those that are not held yet. */
  getTotal(): number {
    return this.isLoadDone() ? this.getKidNodes().length : this.total;
  }
  getKidFiles(): FileNode[] {
    return this.getKidNodes().filter((node) => node instanceof SearchFileNode);
  }
  /** What the previewer pages through. */
  getKidImages(): FileNode[] {
    return this.getKidFiles().filter((node) => node.isImage());
  }

  private async page(search: Search, place: PagePlace): Promise<ListingPage<SearchNode>> {
    const { cursor } = place;
    const answer = await this.ask(search, place);
    const nodes = (answer?.search_result_list ?? []).map(searchNodeOf);
    for (const node of nodes) {
      if (node instanceof SearchFileNode) node.setParent(this as unknown as FileNode);
    }
    if (this.search === search) {
      this.total = answer?.total_number || this.total;
      // A list that comes anew leaves the hits of both kinds in the order in which they stand.
      if (!cursor) this.firstPageSize ||= nodes.length;
      if (!cursor && answer) this.lack = answer.is_reading ? UNREAD : '';
    }
    // Only their context tells whether the texts go on.
    const finished = this.type !== SearchType.text && Boolean(answer?.finish_flag);
    return { nodes, finished, cursor: answer?.server_context, state: answer?.change_mark };
  }

  private async ask(search: Search, place: PagePlace) {
    const { service, keyword, location } = search;
    const localContext = place.cursor;
    const isFirst = !localContext && place.tears === 0;
    const count = isFirst ? undefined : pageLength(LATER_PAGE, place);
    const request = { type: this.type, keyword, localContext, location, count };
    for (let repeats = 0; ; repeats += 1) {
      try {
        return await service.searchByKeyword(request);
      } catch (error) {
        const { ret, msg } = error as SdkError;
        if (ret === resultCodes.noTextRecognition && this.search === search) {
          this.lack = msg;
          return undefined;
        }
        const isEarly = ret === resultCodes.searchNotReady;
        if (!isEarly || repeats === MOST_REPEATS) throw error;
        await pause(PAUSE_BEFORE_REPEAT);
        if (this.search !== search) throw error;
      }
    }
  }
}
