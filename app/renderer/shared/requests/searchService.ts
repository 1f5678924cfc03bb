import { BaseService } from './baseService';

export interface SearchOptions {
  keyword: string;
  /** `server_context` of the page before; absent for the first one. */
  localContext?: string;
  type: number;
  suffix?: string;
  /** 0 the drive, 1 the safebox. */
  location: number | string;
}

export class SearchService extends BaseService {
  /** `tips_word_list` holds the suggested words. */
  fetchSearchTipsList() {
    return this.disk().searchTips({});
  }

  searchByKeyword(options: SearchOptions) {
    const { keyword, localContext, type, suffix, location } = options;
    return this.disk().fileSearchbyKeyWord(keyword, localContext, type, suffix, location);
  }
}
