import type { Database, Statement } from 'better-sqlite3';
import type { RecordTexts } from './entryTable';
import { DamagedCache } from './schema';

const PART = 64;

/** The records' texts of one list and kind in the database. They are read in small parts. */
export class KeptTexts implements RecordTexts {
  private lastRead_ = { part: -1, texts: [''] };
  private readonly part_: Statement<[number, number, number], string>;

  constructor(
    private readonly database_: Database,
    private readonly list_: number,
    private readonly kind_: number,
  ) {
    this.part_ = database_
      .prepare<[number, number, number], string>(
        'SELECT texts FROM texts WHERE list = ? AND kind = ? AND part = ?',
      )
      .pluck();
  }

  replace(texts: readonly string[]): void {
    // No place leads to part -1, so the next `get` reads from the database instead of the old
    // texts.
    this.lastRead_.part = -1;
    this.database_
      .prepare('DELETE FROM texts WHERE list = ? AND kind = ?')
      .run(this.list_, this.kind_);
    for (let start = 0; start < texts.length; start += PART) {
      this.keep_(start / PART, texts.slice(start, start + PART).join('\n'));
    }
  }

  get(place: number): string {
    const part = Math.floor(place / PART);
    if (this.lastRead_.part !== part) this.lastRead_ = { part, texts: this.read_(part) };
    const text = this.lastRead_.texts[place % PART];
    if (text === undefined) throw new DamagedCache(`The cache holds no record ${place}`);
    return text;
  }

  /** Gives the text a part of its own. */
  add(text: string): number {
    const last = this.database_
      .prepare<[number, number], number | null>(
        'SELECT max(part) FROM texts WHERE list = ? AND kind = ?',
      )
      .pluck()
      .get(this.list_, this.kind_);
    // With no rows `max` gives null and the first part is 0. After 100 texts in parts 0 and 1 the
    // new part is 2 and its place 128; places 100 to 127 stay empty, and `get` throws for them.
    const part = (last ?? -1) + 1;
    this.keep_(part, text);
    return part * PART;
  }

  private read_(part: number): string[] {
    return this.part_.get(this.list_, this.kind_, part)?.split('\n') ?? [];
  }

  private keep_(part: number, texts: string): void {
    this.database_
      .prepare('INSERT INTO texts (list, kind, part, texts) VALUES (?, ?, ?, ?)')
      .run(this.list_, this.kind_, part, texts);
  }
}
