import Database from 'better-sqlite3';
import { mkdirSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';

/** Raised with every change of the form; a cache in another form is made anew. */
const FORM = 2;

const schema = `
  -- What the service last said about a list. "digest" is that of its answer or the mark that came with it,
  -- and empty since the list was changed here.
  CREATE TABLE lists (
    id INTEGER PRIMARY KEY,
    name TEXT NOT NULL UNIQUE,
    digest TEXT NOT NULL
  ) STRICT;

  -- The folders (kind 0) or files (kind 1) of a list: per column the values of all entries.
  CREATE TABLE columns (
    list INTEGER NOT NULL REFERENCES lists ON DELETE CASCADE,
    kind INTEGER NOT NULL,
    name TEXT NOT NULL,
    entries ANY NOT NULL,
    PRIMARY KEY (list, kind, name)
  ) STRICT;

  -- Their records as JSON texts, one a line, in parts of equal length.
  CREATE TABLE texts (
    list INTEGER NOT NULL REFERENCES lists ON DELETE CASCADE,
    kind INTEGER NOT NULL,
    part INTEGER NOT NULL,
    texts TEXT NOT NULL,
    PRIMARY KEY (list, kind, part)
  ) STRICT;

  -- The ways from the top of a space to the folders that were opened.
  CREATE TABLE folders (
    key TEXT PRIMARY KEY,
    parent TEXT NOT NULL,
    is_top INTEGER NOT NULL,
    record TEXT NOT NULL
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX folders_of_parent ON folders (parent);
`;

/** Opens a cache; one that is damaged or has another form starts anew. */
export function openCache(path: string): Database.Database {
  try {
    mkdirSync(dirname(path), { recursive: true });
    const database = openForm(path);
    if (database) return database;
  } catch (error) {
    if (!isDamage(error)) throw error;
  }
  removeCache(path);
  return openForm(path)!;
}

/** For a machine on whose disk nothing can be written. */
export function openMemoryCache(): Database.Database {
  return openForm(':memory:')!;
}

export function removeCache(path: string): void {
  for (const ending of ['', '-wal', '-shm']) rmSync(path + ending, { force: true });
}

/** What a cache throws in which something is missing. */
export class DamagedCache extends Error {
  readonly code = 'SQLITE_CORRUPT';
}

export function isDamage(error: unknown): boolean {
  const code = (error as { code?: string }).code ?? '';
  return code.startsWith('SQLITE_CORRUPT') || code === 'SQLITE_NOTADB';
}

/** A fault of the database or of the disk, not of what was to be kept. */
export function isStorageFault(error: unknown): boolean {
  return /^(SQLITE_|E[A-Z]+$)/.test((error as { code?: string }).code ?? '');
}

function openForm(path: string): Database.Database | undefined {
  const database = new Database(path);
  try {
    database.pragma('page_size = 16384');
    database.pragma('journal_mode = WAL');
    database.pragma('synchronous = NORMAL');
    database.pragma('cache_size = -32000');
    database.pragma('foreign_keys = ON');
    const form = database.pragma('user_version', { simple: true });
    if (form === FORM) return database;
    if (form !== 0) {
      database.close();
      return undefined;
    }
    database.transaction(() => {
      database.exec(schema);
      database.pragma(`user_version = ${FORM}`);
    })();
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}
