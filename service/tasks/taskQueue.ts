import { mkdir, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { resultCodes } from '@protocol';
import type { ServiceCore } from '../part';
import { Refusal } from '../refusal';
import { remembered, type Caller } from '../rights';
import { tidily } from '../store/formerForm';
import type { StoredTask } from '../store/tasks';
import type { RunningTask, TaskKind, TaskRecord } from './task';

/** A task that takes the service down with it must not do so for ever. */
const MOST_STARTS = 3;
const MOMENT = 1000;

export type TaskGround = Pick<ServiceCore, 'store' | 'rights' | 'dataFolder' | 'log'>;

interface Run {
  uin: number;
  task: Pick<RunningTask<unknown, unknown>, 'progress' | 'keepsPlace'>;
  /** The progress at the last look. */
  seen?: number;
  looks: number;
  stop: AbortController;
  ended: Promise<void>;
}

/**
 * The tasks of one kind. Each is its starter's alone. What a command does here takes effect with its
 * commit, and not at all when it is refused.
 */
export class TaskQueue<Input, State> {
  private readonly folder: string;
  private readonly runs = new Map<number, Run>();
  /** How often tasks have given way. Those come after the others. */
  private readonly rests = new Map<number, number>();
  private watch?: NodeJS.Timeout;
  private isOpen = false;

  constructor(
    private readonly ground: TaskGround,
    private readonly name: string,
    private readonly kind: TaskKind<Input, State>,
  ) {
    this.folder = join(ground.dataFolder, 'tasks', name);
  }

  /** Answers the task's id. */
  start(caller: Caller, input: Input): number {
    this.soon(() => this.fill());
    return this.ground.store.tasks.add({
      kind: this.name,
      uin: caller.uin,
      caller: JSON.stringify(remembered(caller)),
      input: JSON.stringify(input),
    });
  }

  find(caller: Caller, id: number): TaskRecord<Input, State> | undefined {
    const stored = this.ground.store.tasks.byId(id);
    const isOwn = stored?.kind === this.name && stored.uin === caller.uin;
    return isOwn ? this.recordOf(stored) : undefined;
  }

  /** As `find`, but waits a moment for the task's end: who asks from time to time hears of it at once. */
  async findSoon(caller: Caller, id: number): Promise<TaskRecord<Input, State> | undefined> {
    const end = performance.now() + MOMENT;
    while (this.find(caller, id)?.status === 'open' && performance.now() < end) await wait(20);
    return this.find(caller, id);
  }

  /** Newest first. */
  list(caller: Caller): TaskRecord<Input, State>[] {
    return this.ground.store.tasks.list(this.name, caller.uin).map((each) => this.recordOf(each));
  }

  /** For what is noted of a task that has ended. */
  setState(id: number, state: State): void {
    this.ground.store.tasks.setState(id, JSON.stringify(state));
  }

  /** Lets a failed task go on from what it noted last. */
  retry(caller: Caller, id: number): void {
    if (this.find(caller, id)?.status !== 'failed') return;
    this.ground.store.tasks.setStatus(id, 'open');
    this.soon(() => this.fill());
  }

  /** Stops the task and removes it. What it has put into the drive stays. */
  forget(caller: Caller, id: number): void {
    if (!this.find(caller, id)) return;
    this.ground.store.tasks.remove(id);
    this.soon(async () => {
      if (!this.ground.store.tasks.byId(id)) this.runs.get(id)?.stop.abort();
      await this.removeUnneededFolder(id);
    });
  }

  open(): void {
    this.isOpen = true;
    this.soon(() => this.fill());
    this.tidy();
    const { givesWay } = this.kind;
    const look = () => this.soon(() => this.makePlace(givesWay!.least));
    if (givesWay) this.watch = setInterval(look, givesWay.within);
    this.watch?.unref();
  }

  tidy(): void {
    this.soon(async () => {
      const { keptFor } = this.kind;
      const { tasks } = this.ground.store;
      if (keptFor !== undefined) tidily(() => tasks.removeEnded(this.name, keptFor));
      const ids = await readdir(this.folder).catch(() => []);
      for (const id of ids) await this.removeUnneededFolder(Number(id));
    });
  }

  /** Running tasks are stopped, and go on at the next start. */
  async close(): Promise<void> {
    this.isOpen = false;
    clearInterval(this.watch);
    const runs = [...this.runs];
    for (const [id, { stop }] of runs) {
      this.ground.store.tasks.setStarts(id, 0);
      stop.abort();
    }
    await Promise.all(runs.map(([, { ended }]) => ended));
  }

  /** Runs the work after the commit that is under way. */
  private soon(work: () => void | Promise<void>): void {
    const run = async () => {
      if (this.isOpen) await work();
    };
    setImmediate(() => void run().catch((error) => this.report(error)));
  }

  private fill(): void {
    for (;;) {
      const free = this.kind.parallel - this.runs.size;
      const busy = [...this.runs.values()]
        .map(({ uin }) => uin)
        .filter((uin) => this.countOf(uin) >= free);
      const next = free > 0 ? this.next(busy) : undefined;
      if (!next) return;
      if (next.starts >= MOST_STARTS) this.fail(next.id, new Refusal(resultCodes.serviceFault));
      else this.begin(next);
    }
  }

  private next(without: number[] = []): StoredTask | undefined {
    const running = [...this.runs.keys()];
    return this.ground.store.tasks.next(this.name, running, [...this.rests.keys()], without);
  }

  private countOf(uin: number): number {
    return [...this.runs.values()].filter((run) => run.uin === uin).length;
  }

  /**
   * Stops one that hardly moves, if that lets another begin. Some have to start from nothing again, so
   * each time it holds its place twice as long against others of its account, or none would ever end.
   */
  private makePlace(least: number): void {
    const slow: [number, Run][] = [];
    for (const [id, run] of this.runs) {
      if (run.stop.signal.aborted || run.task.keepsPlace) continue;
      const { progress } = run.task;
      if (run.seen !== undefined && progress < run.seen + least) slow.push([id, run]);
      run.seen = progress;
      run.looks += 1;
    }
    const next = this.next();
    if (!next) return;
    const isFirst = this.countOf(next.uin) === 0;
    const restsOf = (id: number) => this.rests.get(id) ?? 0;
    const givesWay = ([id, { uin, looks }]: [number, Run]) =>
      isFirst || (uin === next.uin && looks > 2 ** restsOf(id));
    const [id, run] = slow.find(givesWay) ?? [];
    if (!id || !run) return;
    this.rests.set(id, restsOf(id) + 1);
    this.ground.store.tasks.setStarts(id, 0);
    run.stop.abort();
  }

  private begin(stored: StoredTask): void {
    const { id, uin } = stored;
    const { store, rights } = this.ground;
    const { input, state } = this.recordOf(stored);
    const stop = new AbortController();
    const task: RunningTask<Input, State> = {
      store,
      rights,
      caller: JSON.parse(stored.caller) as Caller,
      input,
      state,
      folder: join(this.folder, String(id)),
      signal: stop.signal,
      progress: 0,
      keepsPlace: false,
      note(next) {
        if (!store.tasks.setState(id, JSON.stringify(next)))
          throw new Refusal(resultCodes.notAllowed);
        task.state = next;
      },
    };
    store.tasks.setStarts(id, stored.starts + 1);
    const ended = this.run(id, task).catch((error) => this.report(error));
    this.runs.set(id, { uin, task, looks: 0, stop, ended });
  }

  private async run(id: number, task: RunningTask<Input, State>): Promise<void> {
    try {
      await mkdir(task.folder, { recursive: true, mode: 0o700 });
      task.signal.throwIfAborted();
      await this.kind.run(task);
      // One that was stopped may have returned before its work was done.
      if (!task.signal.aborted) this.ground.store.tasks.setStatus(id, 'done');
    } catch (error) {
      if (!task.signal.aborted) this.fail(id, error);
    } finally {
      this.runs.delete(id);
      if (this.ground.store.tasks.byId(id)?.status !== 'open') this.rests.delete(id);
      this.soon(() => this.fill());
    }
    await this.removeUnneededFolder(id);
  }

  private fail(id: number, error: unknown): void {
    const refusal = error instanceof Refusal ? error : new Refusal(resultCodes.serviceFault);
    if (refusal !== error) this.report(error);
    this.ground.store.tasks.setStatus(id, 'failed', refusal.code, refusal.message);
  }

  private async removeUnneededFolder(id: number): Promise<void> {
    if (!this.isOpen || this.runs.has(id)) return;
    const status = this.ground.store.tasks.byId(id)?.status;
    if (status === 'open' || status === 'failed') return;
    await rm(join(this.folder, String(id)), { recursive: true, force: true });
  }

  private recordOf(stored: StoredTask): TaskRecord<Input, State> {
    const { id, status, retcode, retmsg, created } = stored;
    const input = JSON.parse(stored.input) as Input;
    const state = stored.state === null ? undefined : (JSON.parse(stored.state) as State);
    const progress = this.runs.get(id)?.task.progress ?? 0;
    return { id, input, state, status, progress, retcode, retmsg, created };
  }

  private report(error: unknown): void {
    this.ground.log(`A task of the kind "${this.name}" failed: ${(error as Error).stack}`);
  }
}
