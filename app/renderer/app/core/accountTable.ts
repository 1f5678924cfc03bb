import Dexie, { type Table } from 'dexie';
import { openAgain } from '@shared/base/openAgain';
import { account } from '@shared/requests/account';

/**
 * A table that the signed-in account has to itself on this computer, in a database of its own. What is
 * kept there only helps after a crash, so no call fails: without the table it answers nothing.
 */
export function accountTable<Row>(database: string, name: string, key: string & keyof Row) {
  const table = openAccountTable(database, name, key);

  return async <Result>(
    use: (table: Table<Row, string>) => PromiseLike<Result>,
  ): Promise<Result | undefined> => {
    try {
      return await use(table());
    } catch (error) {
      console.error(`the local table "${name}" fails`, error);
      return undefined;
    }
  };
}

/** For whoever tells of failures otherwise. */
export function openAccountTable<Row>(database: string, name: string, key: string & keyof Row) {
  let opened: Dexie | undefined;

  return (): Table<Row, string> => {
    if (!opened) {
      opened = new Dexie(account.nameHere(database));
      opened.version(1).stores({ [name]: key });
    }
    return openAgain(opened).table(name);
  };
}
