/*
 * Counts per account, kind of act and day in the database, so that a count starts again from zero
 * when the day changes.
 */
import { startOfDay } from './activity';
import type { Database } from './database';

/** How often an account has done today what nobody may do without end: guess, or send mail. */
export class DayCounts {
  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  of(uin: number, what: string): number {
    const count = this.database
      .prepare<unknown[], number>(
        'SELECT count FROM day_counts WHERE uin = ? AND what = ? AND day = ?',
      )
      .pluck()
      .get(uin, what, this.today());
    return count ?? 0;
  }

  add(uin: number, what: string, more = 1): void {
    // Taken once, so that deleting and inserting mean the same day even around midnight.
    const day = this.today();
    // Drops the account's earlier days for every kind of act. Reading does not depend on it, as it
    // asks for today's row alone.
    this.database.prepare('DELETE FROM day_counts WHERE uin = ? AND day != ?').run(uin, day);
    this.database
      .prepare(
        `INSERT INTO day_counts (uin, what, day, count) VALUES (?, ?, ?, ?)
         ON CONFLICT DO UPDATE SET count = count + excluded.count`,
      )
      .run(uin, what, day, more);
  }

  forget(uin: number, what: string): void {
    this.database.prepare('DELETE FROM day_counts WHERE uin = ? AND what = ?').run(uin, what);
  }

  private today(): number {
    return startOfDay(this.now());
  }
}
