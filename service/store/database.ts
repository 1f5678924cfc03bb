import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import Sqlite, { type Database, type Statement } from 'better-sqlite3';
import { takeFormerFormBack } from './formerForm';
import { migrate, newestForm, NewerDatabase } from './migrations';

export type { Database };

/**
 * Opens the drive's database, made or brought up to date when needed. What a transaction has
 * committed survives the end of the process and of the machine.
 */
export function openDatabase(path: string): Database {
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
  try {
    return openPresent(path);
  } catch (error) {
    if (!(error instanceof NewerDatabase) || !takeFormerFormBack(path, newestForm)) throw error;
    return openPresent(path);
  }
}

function openPresent(path: string): Database {
  const database = new Sqlite(path, { timeout: 5000 });
  try {
    database.pragma('journal_mode = WAL');
    database.pragma('synchronous = FULL');
    database.pragma('foreign_keys = ON');
    database.pragma('secure_delete = ON');
    database.pragma('cache_size = -65536');
    // What a long change writes lies all over the file: the usual quarter would copy a page again and again.
    database.pragma('wal_autocheckpoint = 4000');
    database.pragma('temp_store = MEMORY');
    migrate(database);
  } catch (error) {
    database.close();
    throw error;
  }
  keepStatements(database);
  return database;
}

/** A second, reading connection that keeps seeing the database as it is at this moment. */
export function openSnapshot(path: string): Database {
  const database = new Sqlite(path, { readonly: true });
  database.pragma('cache_size = -65536');
  keepStatements(database);
  database.exec('BEGIN');
  database.prepare('SELECT count(*) FROM sqlite_schema').get();
  return database;
}

/** Compiles each text once. Texts are therefore constants: values always go in as parameters. */
function keepStatements(database: Database): void {
  const statements = new Map<string, Statement>();
  const prepare = database.prepare.bind(database) as (text: string) => Statement;
  database.prepare = ((text: string) => {
    const statement = statements.get(text) ?? prepare(text);
    statements.set(text, statement);
    return statement;
  }) as typeof database.prepare;
}
