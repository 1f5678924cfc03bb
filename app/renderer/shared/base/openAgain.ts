import type Dexie from 'dexie';

/** One that couldn't be opened, such as on a full disk, refuses all that follows unless it is closed first. */
export function openAgain(database: Dexie): Dexie {
  if (database.hasFailed()) database.close({ disableAutoOpen: false });
  return database;
}
