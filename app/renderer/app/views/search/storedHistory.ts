/*
 * Keeps the search keywords in storage in joined form, under a key that is worked out anew at each
 * call.
 */
import { storage } from '@shared/base/storage';
import { account } from '@shared/requests/account';
import { joinKeywords, splitKeywords } from '@kit';

const key = () => account.nameHere('search_his_key_');

/** The user's last keywords, the newest first. */
export const storedHistory = {
  load: (): string[] => splitKeywords(storage.get(key())),
  save: (keywords: string[]): void => storage.set(key(), joinKeywords(keywords)),
};
