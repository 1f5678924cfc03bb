import type { Database } from './database';

const counted = ['title', 'summary', 'content'];
const sizeOf = (row: string) =>
  counted.map((column) => `octet_length(${row}.${column})`).join(' + ');
/** One for each column: a new title doesn't read the old text. */
const change = (column: string) => `
  CREATE TEMP TRIGGER IF NOT EXISTS note_${column}_changed AFTER UPDATE OF ${column} ON main.notes BEGIN
    UPDATE note_bytes SET bytes = bytes + octet_length(new.${column}) - octet_length(old.${column})
      WHERE uin = new.uin;
  END;`;

/** Triggers and not the callers, so that what a failing command takes back is taken back here too. */
const counting = `
  CREATE TEMP TABLE IF NOT EXISTS note_bytes (uin INTEGER PRIMARY KEY, bytes INTEGER, seen INTEGER) STRICT;
  CREATE TEMP TRIGGER IF NOT EXISTS note_came AFTER INSERT ON main.notes BEGIN
    UPDATE note_bytes SET bytes = bytes + ${sizeOf('new')} WHERE uin = new.uin;
  END;
  ${counted.map(change).join('')}
  CREATE TEMP TRIGGER IF NOT EXISTS note_went AFTER DELETE ON main.notes BEGIN
    UPDATE note_bytes SET bytes = bytes - (${sizeOf('old')}) WHERE uin = old.uin;
  END;
`;

/**
 * What each account's notes take of its space, also those in the recycle bin. Very many take time to
 * count, so that is done once, and again only when another program has changed the database.
 */
export class NoteBytes {
  constructor(private readonly database: Database) {
    if (!database.readonly) database.exec(counting);
  }

  of(uin: number): number {
    const seen = this.database.pragma('data_version', { simple: true }) as number;
    const bytes = this.database
      .prepare('SELECT bytes FROM note_bytes WHERE uin = ? AND seen = ?')
      .pluck()
      .get(uin, seen) as number | undefined;
    return bytes ?? this.count(uin, seen);
  }

  private count(uin: number, seen: number): number {
    return this.database
      .prepare(
        `INSERT OR REPLACE INTO note_bytes
         SELECT @uin, coalesce(sum(${sizeOf('notes')}), 0), @seen FROM notes WHERE uin = @uin
         RETURNING bytes`,
      )
      .pluck()
      .get({ uin, seen }) as number;
  }
}
