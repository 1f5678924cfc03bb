import { shallowRef } from 'vue';
import { nextTurn } from '@shared/base/inSteps';
import { pause } from '@shared/base/pause';
import { bridge } from '@shared/bridge';
import { zvToast } from '@shared/ui';
import type { TaskFollower, zvTask } from '../tasks';
import { taskRecordService, type TaskRecord } from './taskRecordService';
import { TaskRows } from './taskRows';

export interface RecordedTask extends zvTask {
  toRecord(): TaskRecord;
}

const OWN_CHANGE_DELAY = 50;
const SHORTEST_TREE_DELAY = 500;
/** A row carries its whole tree: writing it may take about this share of the window's time. */
const TREE_TIME_SHARE = 0.02;
/** More are stored together, a bundle at a time: the window stands still while it is handed over. */
const MOST_ROWS = 200;
const BUNDLE_SIZE = 250;

/** Keeps the rows of top-level tasks up to date. Changes that come close together share one write. */
class TaskRecorder {
  /** One for all tasks: a hundred thousand may be followed in one turn. */
  private follower = this.newFollower();
  private readonly changed = new Gathering((tasks) => this.writeAll(tasks));
  private readonly changedWithin = new Gathering((tasks) => this.writeTrees(tasks));
  /** What a full disk has refused is tried again. */
  private readonly refused = new Gathering((tasks) => this.writeAll(tasks));
  private readonly hasRefused = shallowRef(false);
  /** Tasks that are still to be stored together. Changes of a few tasks overtake them. */
  private readonly backlog = new Set<RecordedTask>();
  /** The next one last. */
  private newcomers: RecordedTask[] = [];
  private backlogWork: Promise<void> | undefined;
  private readonly rows = new TaskRows();
  private treeDelay = SHORTEST_TREE_DELAY;
  private lastWrite: Promise<unknown> = Promise.resolve();
  private isClosed = false;

  /** What the next run would know nothing of. */
  readonly unstored = {
    isThere: () => this.hasRefused.value,
    save: async () => {
      await this.flush();
      if (this.hasRefused.value) tellRefusal();
      return !this.hasRefused.value;
    },
  };

  /** From now on the task's row follows it and its children. */
  follow(task: RecordedTask): void {
    task.follower = this.follower;
  }

  record(task: RecordedTask): void {
    this.changed.add(task, OWN_CHANGE_DELAY);
  }

  /** For new tasks. */
  recordAll(tasks: readonly RecordedTask[]): void {
    if (tasks.length <= MOST_ROWS) return tasks.forEach((task) => this.record(task));
    this.newcomers = [...tasks].reverse().concat(this.newcomers);
    this.startBacklog();
  }

  /** Goes on with the rows of earlier runs: `restore` makes tasks of their records, the newest first. */
  async resume(
    restore: (records: TaskRecord[]) => Promise<readonly RecordedTask[]>,
  ): Promise<void> {
    for await (const records of taskRecordService.loadTasks()) {
      this.rows.resumeEach(await restore(records));
    }
    for await (const { key, records } of taskRecordService.loadBundles()) {
      if (!this.rows.isOwn(key)) this.rows.resumeBundle(key, await restore(records));
    }
  }

  /** Resolves when the task's row says what the task says now. */
  async recordNow(task: RecordedTask): Promise<void> {
    this.write([task]);
    await this.lastWrite;
  }

  /** Their rows go, and whatever the tasks still do writes none again. */
  forget(tasks: readonly RecordedTask[]): void {
    if (this.isClosed) return;
    const followed = tasks.filter((task) => this.follows(task));
    for (const task of followed) task.follower = undefined;
    if (followed.length === 0) return;
    this.awaitLater(this.rows.forget(followed).then(() => forgetDownloads(followed)));
  }

  forgetAll(): void {
    this.follower = this.newFollower();
    this.backlog.clear();
    this.newcomers = [];
    this.awaitLater(this.rows.forgetAll().then(() => bridge().download.keepDownloads([])));
  }

  /** Writes at once what is gathered; resolves when all is stored or refused. */
  async flush(): Promise<void> {
    this.changed.release();
    this.changedWithin.release();
    this.refused.release();
    await this.backlogWork;
    await this.lastWrite;
  }

  /** Resolves when all is stored, however long that is refused. */
  async settle(): Promise<void> {
    await this.flush();
    while (!this.refused.isEmpty()) {
      await pause(RETRY_DELAY);
      await this.flush();
    }
  }

  /** Writes nothing more: what the client's end does to running tasks is no news of them. */
  close(): void {
    this.isClosed = true;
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

  private writeAll(tasks: readonly RecordedTask[]): void {
    if (tasks.length <= MOST_ROWS) return this.write(tasks);
    for (const task of tasks) this.backlog.add(task);
    this.startBacklog();
  }

  private startBacklog(): void {
    this.backlogWork ??= this.workOffBacklog();
  }

  private async workOffBacklog(): Promise<void> {
    const waiting = this.backlog.values();
    while (this.newcomers.length + this.backlog.size > 0) {
      await this.lastWrite;
      await nextTurn();
      const part = this.newcomers.splice(-BUNDLE_SIZE).reverse();
      while (part.length < Math.min(BUNDLE_SIZE, this.backlog.size))
        part.push(waiting.next().value!);
      this.write(part);
    }
    this.backlogWork = undefined;
  }

  private writeTrees(tasks: RecordedTask[]): void {
    const started = performance.now();
    this.writeAll(tasks);
    const cost = performance.now() - started;
    this.treeDelay = Math.max(SHORTEST_TREE_DELAY, cost / TREE_TIME_SHARE);
  }

  private write(tasks: readonly RecordedTask[]): void {
    for (const task of tasks) this.backlog.delete(task);
    if (this.isClosed) return;
    const kept = tasks.filter((task) => this.follows(task) && !task.isStop());
    if (kept.length === 0) return this.lookForRefused();
    const ended = kept.filter((task) => task.isDone());
    const storing =
      kept.length > MOST_ROWS ? this.rows.storeTogether(kept) : this.rows.storeEach(kept);
    this.awaitLater(
      storing.then((isStored) => {
        if (isStored) forgetDownloads(ended);
        else for (const task of kept) this.refused.add(task, RETRY_DELAY);
        this.lookForRefused();
      }),
    );
  }

  private lookForRefused(): void {
    const isKnown = this.hasRefused.value;
    this.hasRefused.value = !this.refused.isEmpty();
    if (this.hasRefused.value && !isKnown) tellRefusal();
  }

  private awaitLater(writing: Promise<unknown>): void {
    this.lastWrite = this.lastWrite.then(() => writing);
  }
}

function tellRefusal(): void {
  const message = '传输记录无法保存，退出后未完成的传输不会继续，请检查本机的磁盘空间';
  zvToast.error({ message, duration: 10_000 });
}

/** What has come of them is no question any more. */
function forgetDownloads(tasks: readonly RecordedTask[]): void {
  const ids = tasks
    .filter((task) => task.getBizType() === 'download')
    .map((task) => task.uniqueId_);
  if (ids.length > 0) bridge().download.forgetDownloads(ids);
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

  isEmpty(): boolean {
    return this.tasks.size === 0;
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
