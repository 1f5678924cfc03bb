import type { Database } from '../store/database';

export interface Appeal {
  /** The name of what was blocked. */
  subject: string;
  /** Its key, where it is a file. */
  file: string;
  reason: string;
  created: number;
}

const MOST_LISTED = 200;

/** What users have objected to, kept for whoever runs the service. */
export class Appeals {
  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  add(uin: number, appeal: Omit<Appeal, 'created'>): void {
    this.database
      .prepare(
        `INSERT INTO appeals (uin, subject, file, reason, created)
         VALUES (@uin, @subject, @file, @reason, @created)`,
      )
      .run({ ...appeal, uin, created: this.now() });
  }

  /** The newest first. */
  of(uin: number): Appeal[] {
    return this.database
      .prepare<[number], Appeal>('SELECT * FROM appeals WHERE uin = ? ORDER BY id DESC')
      .all(uin);
  }

  /** Everybody's, the newest first. */
  newest(): (Appeal & { uin: number })[] {
    return this.database
      .prepare<[], Appeal & { uin: number }>(
        `SELECT * FROM appeals ORDER BY id DESC LIMIT ${MOST_LISTED}`,
      )
      .all();
  }
}
