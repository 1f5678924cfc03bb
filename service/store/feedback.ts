import type { Database } from './database';

export interface Letter {
  /** None for a visitor who is not signed in. */
  uin: number | null;
  subject: string;
  text: string;
  contact: string;
  created: number;
}

const HOUR = 60 * 60 * 1000;
const DAY = 24 * HOUR;
const MOST_IN_HOUR = 60;
const MOST_LISTED = 200;

/** What people write to whoever runs the service. */
export class Feedback {
  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  /**
   * False when the sender has written too many of late. All who are unknown count as one. A letter whose
   * answer was lost comes again, and is kept once.
   */
  add(letter: Omit<Letter, 'created'>): boolean {
    if (this.holds(letter)) return true;
    const { changes } = this.database
      .prepare(
        `INSERT INTO feedback (uin, subject, text, contact, created)
         SELECT @uin, @subject, @text, @contact, @now WHERE ${MOST_IN_HOUR} >
           (SELECT count(*) FROM feedback WHERE uin IS @uin AND created > @now - ${HOUR})`,
      )
      .run({ ...letter, now: this.now() });
    return changes > 0;
  }

  newest(): Letter[] {
    return this.database
      .prepare<[], Letter>(`SELECT * FROM feedback ORDER BY id DESC LIMIT ${MOST_LISTED}`)
      .all();
  }

  private holds(letter: Omit<Letter, 'created'>): boolean {
    const same = this.database.prepare(
      `SELECT 1 FROM feedback WHERE uin IS @uin AND created > @now - ${DAY}
         AND subject = @subject AND text = @text AND contact = @contact`,
    );
    return same.get({ ...letter, now: this.now() }) !== undefined;
  }
}
