import type { ServiceRecord } from '@bridge';
import { bridge } from '../bridge';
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
  fetchSearchTipsList(): Promise<ServiceRecord> {
    return bridge().sdk.disk.searchTips({});
  }

  searchByKeyword(options: SearchOptions): Promise<ServiceRecord> {
    const { keyword, localContext, type, suffix, location } = options;
    return bridge().sdk.disk.fileSearchbyKeyWord(
      keyword,
      localContext as string,
      type,
      suffix as string,
      location as string,
    );
  }
}
