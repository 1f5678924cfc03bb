/*
 * Keeps long tasks as rows in the database, so that their input and progress can be read back by
 * id. A task is added, picked by `next`, has its state saved as it gets on, and is given a status
 * at the end. No status stands for running: the caller of `next` has to say which ids run, or it
 * may get one of them again.
 */
import { believedTime } from './believedTime';
import type { Database } from './database';

export type TaskStatus = 'open' | 'done' | 'failed';

/** A long task; `caller`, `input` and `state` are JSON text. */
export interface StoredTask {
  id: number;
  kind: string;
  uin: number;
  caller: string;
  input: string;
  state: string | null;
  status: TaskStatus;
  retcode: number;
  retmsg: string;
  /** Starts since it last got on, or was stopped in order. */
  starts: number;
  created: number;
}

export class Tasks {
  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  add(task: Pick<StoredTask, 'kind' | 'uin' | 'caller' | 'input'>): number {
    return this.database
      .prepare(
        `INSERT INTO tasks (kind, uin, caller, input, created)
         VALUES (@kind, @uin, @caller, @input, @now) RETURNING id`,
      )
      .pluck()
      .get({ ...task, now: this.now() }) as number;
  }

  byId(id: number): StoredTask | undefined {
    return this.database.prepare<[number], StoredTask>('SELECT * FROM tasks WHERE id = ?').get(id);
  }

  /** Newest first. */
  list(kind: string, uin: number): StoredTask[] {
    return this.database
      .prepare<[string, number], StoredTask>(
        'SELECT * FROM tasks WHERE kind = ? AND uin = ? ORDER BY id DESC',
      )
      .all(kind, uin);
  }

  /**
   * The oldest open task that isn't running, but of none of the accounts `without`. Accounts that have
   * none running come first, and `late` tasks last.
   */
  next(
    kind: string,
    running: number[],
    late: number[] = [],
    without: number[] = [],
  ): StoredTask | undefined {
    // SQLite can't bind an array, so each list goes in as JSON text and is unpacked by
    // `json_each`.
    const [runs, rests, left] = [running, late, without].map((list) => JSON.stringify(list));
    // Each `IN` in the order yields 0 or 1, and 0 sorts first. With task 4 of account 7 running,
    // and 5 of account 7 and 6 of account 8 open, 6 is chosen although 5 is older.
    return this.database
      .prepare<object, StoredTask>(
        `WITH running AS (SELECT id, uin FROM tasks WHERE id IN (SELECT value FROM json_each(@runs)))
         SELECT * FROM tasks WHERE kind = @kind AND status = 'open'
           AND id NOT IN (SELECT id FROM running)
           AND uin NOT IN (SELECT value FROM json_each(@left))
         ORDER BY uin IN (SELECT uin FROM running),
           id IN (SELECT value FROM json_each(@rests)), id LIMIT 1`,
      )
      .get({ kind, runs, rests, left });
  }

  setStarts(id: number, starts: number): void {
    this.database.prepare('UPDATE tasks SET starts = ? WHERE id = ?').run(starts, id);
  }

  /** Answers whether the task is still there. */
  setState(id: number, state: string): boolean {
    // Saved state counts as progress, so the starts begin at 0 again.
    const update = this.database.prepare('UPDATE tasks SET state = ?, starts = 0 WHERE id = ?');
    return update.run(state, id).changes > 0;
  }

  /**
   * Without `retcode` and `retmsg`, those of an earlier status are overwritten by 0 and an empty
   * text.
   */
  setStatus(id: number, status: TaskStatus, retcode = 0, retmsg = ''): void {
    this.database
      .prepare('UPDATE tasks SET status = ?, retcode = ?, retmsg = ?, starts = 0 WHERE id = ?')
      .run(status, retcode, retmsg, id);
  }

  remove(id: number): void {
    this.database.prepare('DELETE FROM tasks WHERE id = ?').run(id);
  }

  /**
   * The age counts from when a task was added, not from when it ended; open ones stay however old
   * they are.
   */
  removeEnded(kind: string, age: number): void {
    this.database
      .prepare("DELETE FROM tasks WHERE kind = ? AND status != 'open' AND created <= ?")
      .run(kind, believedTime(this.database, this.now()) - age);
  }
}
