import Dexie, { type Table } from 'dexie';
import { bridge } from '@shared/bridge';
import { unsealed } from './sealedRecord';

/** The stored form of a top-level task. Each kind of task adds its own fields. */
export interface TaskRecord {
  uniqueId_: string;
  bizType_?: string;
}

/** Keys are random hexadecimal digits. The window stands still while a part is unpacked. */
const PART_STARTS = Array.from({ length: 256 }, (_, part) =>
  part === 0 ? '' : part.toString(16).padStart(2, '0'),
);

let tasks: Table<TaskRecord, string> | undefined;

/** The signed-in user's rows. Calls are applied in their order, and none ever fails its caller. */
export const taskRecordService = {
  /** In ascending order of their keys, and in parts: one can be used while the next is read. */
  loadTasks(): Promise<TaskRecord[]>[] {
    return PART_STARTS.map(async (start, place) => {
      const end = PART_STARTS[place + 1] ?? Dexie.maxKey;
      const read = (table: Table<TaskRecord>) => table.where(':id').between(start, end).toArray();
      return ((await logged('db load tasks err', read)) ?? []).map(unsealed);
    });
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
    return await use((tasks ??= openTable()));
  } catch (error) {
    console.error(words, error);
    return undefined;
  }
}

function openTable(): Table<TaskRecord, string> {
  const database = new Dexie(`zyvoApp_taskrecord${bridge().loginInfo.uin}`);
  database.version(1).stores({ tasks: 'uniqueId_' });
  return database.table('tasks');
}
