import type { Database } from '../store/database';

export interface Appeal {
  /** The name of what was blocked. */
  subject: string;
  /** Its key, where it is a file. */
  file: string;
  reason: string;
  created: number;
}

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
}
