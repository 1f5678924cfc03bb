import type { SearchResult } from '@protocol';
import type { CommandContext } from '../commands/command';
import type { Steps } from '../store/commits';

type Hits = SearchResult[] | Steps<SearchResult[]>;

/** Finds what an area keeps outside the folders. Its hits follow the first page of the files. */
export interface HitSource {
  byName(context: CommandContext, keyword: string): Hits;
  byText(context: CommandContext, keyword: string): Hits;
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
