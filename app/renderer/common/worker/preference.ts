import type { DataStore } from './dataStore';

const TABLE = 'preference';

export class Preference {
  constructor(private readonly store: Pick<DataStore, 'read' | 'write' | 'delete'>) {}

  get(key: string): Promise<unknown> {
    return this.store.read(TABLE, key);
  }

  set(key: string, value: unknown): Promise<unknown> {
    return this.store.write(TABLE, key, value);
  }

  delete(key: string): Promise<unknown> {
    return this.store.delete(TABLE, key);
  }
}
