import { storage } from '@shared/base/storage';
import { account } from '@shared/requests/account';

const key = () => account.nameHere('search_his_key_');

/** The user's last keywords, the newest first. */
export const storedHistory = {
  load: (): string[] => storage.get(key())?.split('|').filter(Boolean) ?? [],
  save: (keywords: string[]): void => storage.set(key(), keywords.join('|')),
};
