import type { SearchResult } from '@protocol';
import type { CommandContext } from '../commands/command';
import type { Steps } from '../store/commits';

export interface HitPage {
  hits: SearchResult[];
  /** Behind which hit the next page goes on. */
  place: string;
  hasMore: boolean;
}

export interface HitWish {
  keyword: string;
  count: number;
  /** That of the page before; none for the first. */
  place?: string;
}

type Find = (context: CommandContext, wish: HitWish) => HitPage | Steps<HitPage>;

/** Finds what an area keeps outside the folders. Each page of its hits follows one of the files. */
export interface HitSource {
  byName: Find;
  byText: Find;
}

/** The space in which a search runs, and the searcher with whatever proof that space asks for. */
export interface SearchPlace {
  space: number;
  context: CommandContext;
}

/** What other areas add to the search. */
export class SearchAreas {
  /** Asked in searches of the user's own drive. */
  readonly sources: HitSource[] = [];

  /** A search brings no token, so the safebox itself says whether it is open for this session. */
  safebox!: (context: CommandContext) => SearchPlace;
}
