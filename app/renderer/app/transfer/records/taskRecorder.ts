import type { TaskFollower, zvTask } from '../tasks';
import { sealed } from './sealedRecord';
import { taskRecordService, type TaskRecord } from './taskRecordService';

export interface RecordedTask extends zvTask {
  toRecord(): TaskRecord;
  /** Of a download or a group; an upload's node knows it. */
  getCategory?(): string | undefined;
}

const OWN_CHANGE_DELAY = 50;
const SHORTEST_TREE_DELAY = 500;
/** A row carries its whole tree: writing it may take about this share of the window's time. */
const TREE_TIME_SHARE = 0.02;
/** The window stands still while rows are handed to the database. */
const ROWS_AT_ONCE = 200;
const TAKEN_AT_ONCE = 5000;

/** Keeps the rows of top-level tasks up to date. Changes that come close together share one write. */
class TaskRecorder {
  /** One for all tasks: a hundred thousand may be followed in one turn. */
  private follower = this.newFollower();
  private readonly changed = new Gathering((tasks) => this.writeInParts(tasks));
  private readonly changedWithin = new Gathering((tasks) => this.writeTrees(tasks));
  /** What a write had no time for. Changes of a few tasks overtake it. */
  private readonly backlog = new Set<RecordedTask>();
  /** The next one last. */
  private newcomers: RecordedTask[] = [];
  private isWorkingOff = false;
  private treeDelay = SHORTEST_TREE_DELAY;
  private lastWrite: Promise<unknown> = Promise.resolve();

  /** From now on the task's row follows it and its children. */
  follow(task: RecordedTask): void {
    task.follower = this.follower;
  }

  record(task: RecordedTask): void {
    this.changed.add(task, OWN_CHANGE_DELAY);
  }

  /** Very many are taken in over a few turns. */
  recordAll(tasks: readonly RecordedTask[]): void {
    this.newcomers = [...tasks].reverse().concat(this.newcomers);
    this.takeNewcomers(TAKEN_AT_ONCE);
  }

  /** Resolves when the task's row says what the task says now. */
  async recordNow(task: RecordedTask): Promise<void> {
    this.write([task]);
    await this.lastWrite;
  }

  /** Their rows go, and whatever the tasks still do writes none again. */
  forget(tasks: readonly RecordedTask[]): void {
    const followed = tasks.filter((task) => this.follows(task));
    for (const task of followed) task.follower = undefined;
    const keys = followed.map((task) => task.uniqueId_);
    if (keys.length > 0) this.lastWrite = taskRecordService.deleteRecord(keys);
  }

  forgetAll(): void {
    this.follower = this.newFollower();
    this.backlog.clear();
    this.lastWrite = taskRecordService.clearAllTask();
  }

  /** Writes at once what is gathered; resolves when all is stored. */
  async flush(): Promise<void> {
    this.takeNewcomers(this.newcomers.length);
    this.changed.release();
    this.changedWithin.release();
    this.write([...this.backlog]);
    await this.lastWrite;
  }

  private takeNewcomers(count: number): void {
    for (const task of this.newcomers.splice(-count).reverse()) this.record(task);
    if (this.newcomers.length > 0) setTimeout(() => this.takeNewcomers(count), OWN_CHANGE_DELAY);
  }

  private newFollower(): TaskFollower {
    return {
      changed: (task) => this.record(task as RecordedTask),
      changedWithin: (task) => this.changedWithin.add(task as RecordedTask, this.treeDelay),
    };
  }

  private follows(task: RecordedTask): boolean {
    return task.follower === this.follower;
  }

  private writeInParts(tasks: RecordedTask[]): void {
    this.write(tasks.slice(0, ROWS_AT_ONCE));
    for (const task of tasks.slice(ROWS_AT_ONCE)) this.backlog.add(task);
    if (!this.isWorkingOff) void this.workOffBacklog();
  }

  private async workOffBacklog(): Promise<void> {
    this.isWorkingOff = true;
    const waiting = this.backlog.values();
    while (this.backlog.size > 0) {
      await this.lastWrite;
      const part: RecordedTask[] = [];
      while (part.length < Math.min(ROWS_AT_ONCE, this.backlog.size))
        part.push(waiting.next().value!);
      this.write(part);
    }
    this.isWorkingOff = false;
  }

  private writeTrees(tasks: RecordedTask[]): void {
    const started = performance.now();
    this.writeInParts(tasks);
    const cost = performance.now() - started;
    this.treeDelay = Math.max(SHORTEST_TREE_DELAY, cost / TREE_TIME_SHARE);
  }

  /** What a full disk refuses is tried again. */
  private write(tasks: RecordedTask[]): void {
    for (const task of tasks) this.backlog.delete(task);
    const kept = tasks.filter((task) => this.follows(task) && !task.isStop());
    if (kept.length === 0) return;
    this.lastWrite = taskRecordService.recordReceiver(kept.map(rowOf)).then((isStored) => {
      if (!isStored) for (const task of kept) this.changedWithin.add(task, RETRY_DELAY);
    });
  }
}

function rowOf(task: RecordedTask): TaskRecord {
  const record = task.toRecord();
  return task.getCategory?.() === 'safebox' ? sealed(record) : record;
}

const RETRY_DELAY = 5000;

/** Tasks that wait to be handed over together, at the latest when the first one's delay is over. */
class Gathering {
  private readonly tasks = new Set<RecordedTask>();
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly take: (tasks: RecordedTask[]) => void) {}

  add(task: RecordedTask, delay: number): void {
    this.tasks.add(task);
    this.timer ??= setTimeout(() => this.release(), delay);
  }

  release(): void {
    const tasks = [...this.tasks];
    clearTimeout(this.timer);
    this.timer = undefined;
    this.tasks.clear();
    this.take(tasks);
  }
}

export const taskRecorder = new TaskRecorder();
