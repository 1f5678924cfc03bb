import type { Database } from './database';

const columns = ['title', 'summary', 'content'];
const sizeOf = (row: string) =>
  columns.map((column) => `octet_length(${row}.${column})`).join(' + ');
/** One for each column: a new title doesn't read the old text. */
const change = (column: string) => `
  CREATE TEMP TRIGGER IF NOT EXISTS note_${column}_changed AFTER UPDATE OF ${column} ON main.notes BEGIN
    UPDATE note_bytes SET bytes = bytes + octet_length(new.${column}) - octet_length(old.${column})
      WHERE uin = new.uin;
  END;`;

const recount = (notes: string) =>
  `UPDATE note_bytes SET pictures = NULL WHERE uin IN (SELECT uin FROM notes WHERE id ${notes});`;

interface Counted {
  bytes: number;
  pictures: number | null;
}

/** Triggers and not the callers, so that what a failing command takes back is taken back here too. */
const counting = `
  CREATE TEMP TABLE IF NOT EXISTS note_bytes (
    uin INTEGER PRIMARY KEY, bytes INTEGER, pictures INTEGER, seen INTEGER) STRICT;
  CREATE TEMP TRIGGER IF NOT EXISTS note_came AFTER INSERT ON main.notes BEGIN
    UPDATE note_bytes SET bytes = bytes + ${sizeOf('new')} WHERE uin = new.uin;
  END;
  ${columns.map(change).join('')}
  CREATE TEMP TRIGGER IF NOT EXISTS note_went AFTER DELETE ON main.notes BEGIN
    UPDATE note_bytes SET bytes = bytes - (${sizeOf('old')}), pictures = NULL WHERE uin = old.uin;
  END;
  CREATE TEMP TRIGGER IF NOT EXISTS picture_named AFTER INSERT ON main.named_pictures BEGIN
    ${recount('= new.note')}
  END;
  CREATE TEMP TRIGGER IF NOT EXISTS picture_cut AFTER DELETE ON main.named_pictures BEGIN
    ${recount('= old.note')}
  END;
  CREATE TEMP TRIGGER IF NOT EXISTS picture_came AFTER UPDATE OF sha ON main.note_pictures BEGIN
    ${recount('IN (SELECT note FROM named_pictures WHERE picture = new.id)')}
  END;
`;

/**
 * What each account's notes take of its space with their pictures, also those in the recycle bin. Very
 * many take time to count, so that is done once, and again only when another program has changed the
 * database. Pictures are counted again when others are named.
 */
export class NoteBytes {
  constructor(private readonly database: Database) {
    if (!database.readonly) database.exec(counting);
  }

  of(uin: number): number {
    const seen = this.database.pragma('data_version', { simple: true }) as number;
    const counted = this.database
      .prepare<number[], Counted>(
        'SELECT bytes, pictures FROM note_bytes WHERE uin = ? AND seen = ?',
      )
      .get(uin, seen);
    const bytes = counted?.bytes ?? this.countTexts(uin, seen);
    return bytes + (counted?.pictures ?? this.countPictures(uin));
  }

  private countTexts(uin: number, seen: number): number {
    return this.database
      .prepare(
        `INSERT OR REPLACE INTO note_bytes
         SELECT @uin, coalesce(sum(${sizeOf('notes')}), 0), NULL, @seen FROM notes WHERE uin = @uin
         RETURNING bytes`,
      )
      .pluck()
      .get({ uin, seen }) as number;
  }

  /** Each once, however many notes name it. */
  private countPictures(uin: number): number {
    return this.database
      .prepare(
        `UPDATE note_bytes SET pictures = (
           SELECT coalesce(sum(size), 0) FROM note_pictures WHERE sha IS NOT NULL AND id IN (
             SELECT picture FROM notes JOIN named_pictures ON note = notes.id WHERE uin = @uin))
         WHERE uin = @uin RETURNING pictures`,
      )
      .pluck()
      .get({ uin }) as number;
  }
}
