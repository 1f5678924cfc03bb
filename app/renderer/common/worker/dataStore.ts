import Dexie, { type Table } from 'dexie';
import { openAgain } from '@shared/base/openAgain';

/** Values by table and key, kept in the browser's own storage. */
export class DataStore {
  private readonly database: Dexie;

  constructor(name: string) {
    this.database = new Dexie(name);
    this.database.version(1).stores({ preference: '' });
  }

  write(table: string, key: string, value: unknown): Promise<unknown> {
    return this.table(table).put(value, key);
  }

  read(table: string, key: string): Promise<unknown> {
    return this.table(table).get(key);
  }

  delete(table: string, key: string): Promise<void> {
    return this.table(table).delete(key);
  }

  private table(name: string): Table<unknown, string> {
    return openAgain(this.database).table(name);
  }
}
