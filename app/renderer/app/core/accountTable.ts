import Dexie, { type Table } from 'dexie';
import { account } from '@shared/requests/account';

/**
 * A table that the signed-in account has to itself on this computer, in a database of its own. What is
 * kept there only helps after a crash, so no call fails: without the table it answers nothing.
 */
export function accountTable<Row>(database: string, name: string, key: string & keyof Row) {
  let table: Table<Row, string> | undefined;

  return async <Result>(
    use: (table: Table<Row, string>) => PromiseLike<Result>,
  ): Promise<Result | undefined> => {
    try {
      return await use((table ??= openAccountTable(database, name, key)));
    } catch (error) {
      console.error(`the local table "${name}" fails`, error);
      return undefined;
    }
  };
}

/** For whoever tells of failures otherwise. */
export function openAccountTable<Row>(
  database: string,
  name: string,
  key: string & keyof Row,
): Table<Row, string> {
  const opened = new Dexie(account.nameHere(database));
  opened.version(1).stores({ [name]: key });
  return opened.table(name);
}
