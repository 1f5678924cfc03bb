import type { Table } from 'dexie';
import { openAccountTable } from '@core/accountTable';
import { unsealed } from './sealedRecord';
import { fields } from './storedValues';

/** The stored form of a top-level task. Each kind of task adds its own fields. */
export interface TaskRecord {
  uniqueId_: string;
  /** Another one in each run. */
  id_?: string;
  /** That of its first run. Older clients have stored none. */
  firstId_?: string;
  bizType_?: string;
}

/** Keys are random hexadecimal digits. The window stands still while a part is unpacked. */
const PART_STARTS = Array.from({ length: 256 }, (_, part) =>
  part === 0 ? '' : part.toString(16).padStart(2, '0'),
);

/** So many are on their way: parts that come together are unpacked in one turn, however many. */
const PARTS_AHEAD = 16;

/** Begins the key of a row with the records of many tasks; it sorts behind the keys of all tasks. */
const BUNDLE = '~';

const tasks = openAccountTable<TaskRecord>('zyvoApp_taskrecord', 'tasks', 'uniqueId_');
let lastBundle = 0;

/** The signed-in user's rows. Calls are applied in their order, and none ever fails its caller. */
export const taskRecordService = {
  /** Those with rows of their own, in parts: one can be used while the next is read. */
  async *loadTasks(): AsyncGenerator<TaskRecord[]> {
    const coming: Promise<TaskRecord[]>[] = [];
    for (const [place, start] of PART_STARTS.entries()) {
      const end = PART_STARTS[place + 1] ?? BUNDLE;
      const read = (table: Table<TaskRecord>) => table.where(':id').between(start, end).toArray();
      coming.push(logged('db load tasks err', read).then((part = []) => part.map(unsealed)));
      if (coming.length > PARTS_AHEAD) yield coming.shift()!;
    }
    yield* coming;
  },

  /** The newest first. What can't be read now is left for the next run. */
  async *loadBundles(): AsyncGenerator<{ key: string; records: TaskRecord[] }> {
    const keys = await logged('db load tasks err', (table) =>
      table.where(':id').startsWith(BUNDLE).primaryKeys(),
    );
    for (const key of keys?.reverse() ?? []) {
      const row = await logged('db load tasks err', (table) => table.get(key));
      if (!row) continue;
      const { records_ } = fields(row);
      yield { key, records: Array.isArray(records_) ? records_.map(unsealed) : [] };
    }
  },

  /** Later ones are greater. */
  newBundleKey(): string {
    lastBundle = Math.max(Date.now(), lastBundle + 1);
    return BUNDLE + lastBundle;
  },

  /** Puts the bundle in place of the rows that it `replaces`. False when all stays as it was. */
  async storeBundle(key: string, records: TaskRecord[], replaces: string[] = []): Promise<boolean> {
    const row = { uniqueId_: key, records_: records };
    const store = (table: Table<TaskRecord, string>) =>
      table.db.transaction('rw', table, async () => {
        await table.put(row);
        if (replaces.length > 0) await table.bulkDelete(replaces);
        return true;
      });
    return (await logged('recordReceiver err ', store)) ?? false;
  },

  /** False when the rows stay as they were. */
  async recordReceiver(records: TaskRecord[]): Promise<boolean> {
    return (await logged('recordReceiver err ', (table) => table.bulkPut(records))) !== undefined;
  },

  async deleteRecord(keys: string[]): Promise<void> {
    await logged('deleteRecord err ', (table) => table.bulkDelete(keys));
  },

  async clearAllTask(): Promise<void> {
    await logged('clearAllTask err ', (table) => table.clear());
  },
};

async function logged<Result>(
  words: string,
  use: (table: Table<TaskRecord, string>) => Promise<Result>,
): Promise<Result | undefined> {
  try {
    return await use(tasks());
  } catch (error) {
    console.error(words, error);
    return undefined;
  }
}
