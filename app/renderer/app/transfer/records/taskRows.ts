import { sealed } from './sealedRecord';
import type { RecordedTask } from './taskRecorder';
import { taskRecordService, type TaskRecord } from './taskRecordService';

interface Bundle {
  key: string;
  /** The tasks of which nothing newer is stored. */
  tasks: Set<RecordedTask>;
}

/**
 * Where the records of tasks are: each in a row of its own, or those of many in one, a bundle. Rows of
 * their own take a minute for a hundred thousand, and a crash meanwhile would cost the rest. A task's
 * own row is newer than what bundles say of it, and a later bundle newer than an earlier one.
 */
export class TaskRows {
  private readonly bundles = new Set<Bundle>();
  /** All that have told of a task, also where something newer is stored. */
  private readonly telling = new WeakMap<RecordedTask, Set<Bundle>>();
  /** The tasks that may have a row of their own. */
  private readonly owners = new WeakSet<RecordedTask>();

  /** Takes over tasks of an earlier run that were restored from their own rows. */
  resumeEach(tasks: readonly RecordedTask[]): void {
    for (const task of tasks) this.owners.add(task);
  }

  /** False when all stays as it was. */
  async storeEach(tasks: readonly RecordedTask[]): Promise<boolean> {
    const older = this.bundlesOf(tasks);
    for (const task of tasks) this.owners.add(task);
    const isStored = await taskRecordService.recordReceiver(recordsOf(tasks));
    if (isStored) this.takeOut(tasks, older);
    return isStored;
  }

  /** False when all stays as it was. */
  async storeTogether(tasks: readonly RecordedTask[]): Promise<boolean> {
    const older = this.bundlesOf(tasks);
    const bundle = this.add(taskRecordService.newBundleKey(), tasks);
    const replaced = tasks.filter((task) => this.owners.delete(task));
    const isStored = await taskRecordService.storeBundle(
      bundle.key,
      recordsOf(tasks),
      keysOf(replaced),
    );
    if (isStored) this.takeOut(tasks, older);
    else this.resumeEach(replaced);
    return isStored;
  }

  /** Takes over a bundle of an earlier run with all tasks that it tells of, after all that is newer. */
  resumeBundle(key: string, tasks: readonly RecordedTask[]): void {
    const outdated = tasks.filter((task) => this.owners.has(task) || this.telling.has(task));
    const bundle = this.add(key, tasks);
    for (const task of outdated) bundle.tasks.delete(task);
    this.removeEmpty([bundle]);
  }

  isOwn(key: string): boolean {
    return [...this.bundles].some((bundle) => bundle.key === key);
  }

  /** No row tells of the tasks any more. */
  async forget(tasks: readonly RecordedTask[]): Promise<void> {
    const ownRows = keysOf(tasks.filter((task) => this.owners.has(task)));
    const bundles = this.bundlesOf(tasks);
    this.takeOut(tasks, bundles);
    for (const bundle of bundles) {
      if (this.bundles.has(bundle))
        await taskRecordService.storeBundle(bundle.key, recordsOf([...bundle.tasks]));
    }
    if (ownRows.length > 0) await taskRecordService.deleteRecord(ownRows);
  }

  /** Also what is still being forgotten writes no bundle again. */
  forgetAll(): Promise<void> {
    this.bundles.clear();
    return taskRecordService.clearAllTask();
  }

  private add(key: string, tasks: readonly RecordedTask[]): Bundle {
    const bundle = { key, tasks: new Set(tasks) };
    this.bundles.add(bundle);
    for (const task of tasks) {
      const telling = this.telling.get(task) ?? new Set();
      this.telling.set(task, telling.add(bundle));
    }
    return bundle;
  }

  private bundlesOf(tasks: readonly RecordedTask[]): Set<Bundle> {
    return new Set(tasks.flatMap((task) => [...(this.telling.get(task) ?? [])]));
  }

  /** Only of these bundles: one that was begun meanwhile may tell the newest of the tasks. */
  private takeOut(tasks: readonly RecordedTask[], bundles: Set<Bundle>): void {
    for (const task of tasks) {
      for (const bundle of this.telling.get(task) ?? []) {
        if (bundles.has(bundle)) bundle.tasks.delete(task);
      }
    }
    this.removeEmpty(bundles);
  }

  private removeEmpty(bundles: Iterable<Bundle>): void {
    const empty = [...bundles].filter((bundle) => bundle.tasks.size === 0);
    const keys = empty.filter((bundle) => this.bundles.delete(bundle)).map(({ key }) => key);
    if (keys.length > 0) void taskRecordService.deleteRecord(keys);
  }
}

function recordsOf(tasks: readonly RecordedTask[]): TaskRecord[] {
  return tasks.map((task) => {
    const record = { ...task.toRecord(), firstId_: task.firstId_ };
    return task.getCategory() === 'safebox' ? sealed(record) : record;
  });
}

function keysOf(tasks: readonly RecordedTask[]): string[] {
  return tasks.map((task) => task.uniqueId_);
}
