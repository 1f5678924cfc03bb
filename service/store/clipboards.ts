/*
 * Keeps lists of item keys in the database for a day, each under a fresh random key that only the
 * user who put it there can redeem, as often as they like until it ends.
 */
import type { Database } from './database';
import { newKey } from './keys';

const KEPT_FOR = 24 * 60 * 60 * 1000;

/** Keys of items. */
export interface Clipping {
  folders: string[];
  files: string[];
}

/** What users have put aside under a key, to fetch it on another of their machines. */
export class Clipboards {
  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  add(uin: number, clipping: Clipping): string {
    const key = newKey();
    // Ended rows of all users go only when somebody adds one, so find checks the end itself.
    this.database.prepare('DELETE FROM clippings WHERE ends <= ?').run(this.now());
    this.database
      .prepare('INSERT INTO clippings (key, uin, items, ends) VALUES (?, ?, ?, ?)')
      .run(key, uin, JSON.stringify(clipping), this.now() + KEPT_FOR);
    return key;
  }

  find(uin: number, key: string): Clipping | undefined {
    // Another user's key finds nothing, just as an ended one.
    const items = this.database
      .prepare('SELECT items FROM clippings WHERE key = ? AND uin = ? AND ends > ?')
      .pluck()
      .get(key, uin, this.now()) as string | undefined;
    return items === undefined ? undefined : (JSON.parse(items) as Clipping);
  }
}
