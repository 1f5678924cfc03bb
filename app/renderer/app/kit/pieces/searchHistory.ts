import { storage } from '@shared/base/storage';
import { account } from '@shared/requests/account';

/** The keywords used in one search bar, the last one first. */
export interface SearchHistory {
  load(): string[];
  save(keywords: string[]): void;
}

const LOADED_KEYWORDS = 5;

/** The keywords of another account are none. */
export function searchHistory(name: string): SearchHistory {
  const key = `zv_search_bar_${name}`;
  const ownerKey = `${key}_uin`;
  const isOwn = () => [null, account.nameHere()].includes(storage.get(ownerKey));
  return {
    load: () => (isOwn() ? splitKeywords(storage.get(key)).slice(0, LOADED_KEYWORDS) : []),
    save: (keywords) => {
      storage.set(ownerKey, account.nameHere());
      storage.set(key, joinKeywords(keywords));
    },
  };
}

/** With "|" between them; one of their own is written as "\|" and a backslash as "\\". */
export function joinKeywords(keywords: string[]): string {
  return keywords.map((each) => each.replace(/[\\|]/g, '\\$&')).join('|');
}

export function splitKeywords(text: string | null): string[] {
  const keywords = text?.match(/(?:\\.|[^\\|])+/gs) ?? [];
  return keywords.map((each) => each.replace(/\\(.)/gs, '$1'));
}
