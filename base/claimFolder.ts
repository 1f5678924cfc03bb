import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import Sqlite, { type Database } from 'better-sqlite3';

/** Another service runs with the data folder. */
export class FolderInUse extends Error {}

/**
 * Takes the data folder for this process until it ends or closes the answer. Two services on one
 * folder would each clear away what the other is just writing. One that is ending is waited for.
 * What the process makes from now on is for its user alone.
 */
export function claimFolder(folder: string, longestWait = 5000): Database {
  process.umask(0o077);
  mkdirSync(folder, { recursive: true });
  const claim = new Sqlite(join(folder, 'running.db'), { timeout: longestWait });
  try {
    return claim.exec('BEGIN EXCLUSIVE');
  } catch (error) {
    claim.close();
    if ((error as { code?: string }).code !== 'SQLITE_BUSY') throw error;
    throw new FolderInUse(
      `another service runs with the folder ${folder}; end it, or the client that started it`,
    );
  }
}
