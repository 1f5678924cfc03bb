/*
 * Stores in mail_contacts whom a user has written to and when, and reads it back in pages.
 */
import type { Database } from '../store/database';

export class MailContacts {
  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  add(uin: number, addresses: string[]): void {
    const add = this.database.prepare('REPLACE INTO mail_contacts VALUES (?, ?, ?)');
    for (const address of addresses) add.run(uin, address, this.now());
  }

  /** Those written to last come first. */
  list(uin: number, start: number, count: number): string[] {
    // Equal times are ordered by address, which keeps pages steady. LIMIT precedes OFFSET, so
    // count is bound before start.
    return this.database
      .prepare(
        'SELECT address FROM mail_contacts WHERE uin = ? ORDER BY used DESC, address LIMIT ? OFFSET ?',
      )
      .pluck()
      .all(uin, count, start) as string[];
  }
}
