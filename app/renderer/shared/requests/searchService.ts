import { BaseService } from './baseService';

export interface SearchOptions {
  keyword: string;
  /** `server_context` of the page before; absent for the first one. */
  localContext?: string;
  type: number;
  suffix?: string;
  /** 0 the drive, 1 the safebox. */
  location: number | string;
  /** The length of the page; without it the service's usual one. */
  count?: number;
}

export class SearchService extends BaseService {
  /** `tips_word_list` holds the suggested words. */
  fetchSearchTipsList() {
    return this.disk().searchTips({});
  }

  searchByKeyword(options: SearchOptions) {
    const { keyword, localContext, type, suffix, location, count } = options;
    const length = count === undefined ? [] : ([count] as const);
    return this.disk().fileSearchbyKeyWord(
      keyword,
      localContext,
      type,
      suffix,
      location,
      ...length,
    );
  }
}
