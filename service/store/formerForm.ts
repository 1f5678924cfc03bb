import { closeSync, existsSync, fsyncSync, openSync, renameSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';
import Sqlite, { type Database } from 'better-sqlite3';
import { flushFolderNow } from '@base/diskFlush';

/**
 * A copy of the database in the form that it had before a newer service brought it up to date. It is
 * there only until somebody does any work, so a service that knows no newer form may take it back at
 * any time, and nothing is lost.
 */
const copyOf = (path: string) => `${path}.former`;

/** Sign-ins and the clock go on meanwhile, and go along with the copy. */
const goingOn = ['tickets', 'clock'];
/** The service works these out from the contents, or from other tables. */
const workedOut = [
  ...['contents', 'content_texts', 'picture_words', 'undated'],
  ...['unindexed', 'unread_documents', 'outdated_texts'],
];
const workedOutOfFiles = ['taken', 'details'];

/** Before the first step to a newer form. */
export function keepFormerForm(database: Database): void {
  const copy = copyOf(database.name);
  if (existsSync(copy)) return;
  const unfinished = `${copy}.new`;
  rmSync(unfinished, { force: true });
  database.prepare('VACUUM INTO ?').run(unfinished);
  const descriptor = openSync(unfinished, 'r+');
  fsyncSync(descriptor);
  closeSync(descriptor);
  renameSync(unfinished, copy);
  flushFolderNow(dirname(copy));
}

let isTidying = false;

/** What had ended is nobody's work: the service before this one would clear it away as well. */
export function tidily<Result>(work: () => Result): Result {
  isTidying = true;
  try {
    return work();
  } finally {
    isTidying = false;
  }
}

/** Ends the copy with the first change, from now on, that somebody would miss. */
export function endFormerFormAtWork(database: Database): void {
  const copy = copyOf(database.name);
  if (!existsSync(copy)) return;
  let isThere = true;
  database.function('somebody_works', () => {
    if (isTidying) return null;
    if (isThere) {
      // Gone before the change is there: a crash between the two costs only the copy.
      rmSync(copy, { force: true });
      flushFolderNow(dirname(copy));
    }
    isThere = false;
    return null;
  });
  const tables = database
    .prepare<[string, string], { table: string; columns: string }>(
      `SELECT tables.name AS "table", group_concat(columns.name) AS columns
       FROM sqlite_schema AS tables JOIN pragma_table_info(tables.name) AS columns
       WHERE tables.type = 'table' AND tables.name NOT LIKE 'sqlite_%'
         AND tables.name NOT LIKE 'search_index%'
         AND tables.name NOT IN (SELECT value FROM json_each(?))
         AND NOT (tables.name = 'files' AND columns.name IN (SELECT value FROM json_each(?)))
       GROUP BY tables.name`,
    )
    .all(JSON.stringify([...goingOn, ...workedOut]), JSON.stringify(workedOutOfFiles));
  for (const { table, columns } of tables) {
    for (const change of ['INSERT', `UPDATE OF ${columns}`, 'DELETE']) {
      const name = `work_${change.slice(0, 6)}_${table}`;
      database.exec(
        `CREATE TEMP TRIGGER ${name} AFTER ${change} ON main.${table}
         BEGIN SELECT somebody_works(); END`,
      );
    }
  }
}

/** Answers whether the copy has taken the place of a database whose form is newer than `newest`. */
export function takeFormerFormBack(path: string, newest: number): boolean {
  const copy = copyOf(path);
  if (!existsSync(copy)) return false;
  const former = new Sqlite(copy);
  try {
    if ((former.pragma('user_version', { simple: true }) as number) > newest) return false;
    if (!mergeLog(path)) return false;
    takeAlong(former, path);
  } finally {
    former.close();
  }
  renameSync(copy, path);
  flushFolderNow(dirname(path));
  return true;
}

/** Fails while anybody else has the database open. */
function mergeLog(path: string): boolean {
  const newer = new Sqlite(path, { timeout: 0 });
  try {
    return newer.pragma('journal_mode = DELETE', { simple: true }) === 'delete';
  } catch {
    return false;
  } finally {
    newer.close();
  }
}

function takeAlong(former: Database, path: string): void {
  // What the newer service has freed still names contents here, until this one frees it as well.
  former.pragma('foreign_keys = OFF');
  former.prepare('ATTACH ? AS newer').run(path);
  const replace = former.transaction((table: string) => {
    const columns = (former.pragma(`table_info(${table})`) as { name: string }[])
      .map(({ name }) => name)
      .join();
    former.exec(`DELETE FROM ${table}; INSERT INTO ${table} SELECT ${columns} FROM newer.${table}`);
  });
  // Contents that nobody needed are gone from the disk since, and must not count as stored.
  const forgetRemoved = () =>
    former.exec('DELETE FROM contents WHERE sha NOT IN (SELECT sha FROM newer.contents)');
  for (const take of [...goingOn.map((table) => () => replace(table)), forgetRemoved]) {
    try {
      take();
    } catch {
      // The newer form keeps them otherwise: people sign in again.
    }
  }
}
