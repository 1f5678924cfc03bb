/**
 * Work that outlasts its command: `core.tasks.define(name, { parallel, run })` answers the queue by which
 * commands `start`, `find`, `retry` and `forget` it. After a restart `run` comes again with what it last
 * gave to `task.note`. It works in `task.folder` and hands results to `core.intake.take`, noting each in
 * `alongside`, so that none comes twice.
 */
import { within } from '@base/functions';
import type { TaskKind } from './task';
import { TaskQueue, type TaskGround } from './taskQueue';

export type * from './task';
export type { TaskQueue };

/** Milliseconds that stopped tasks get to end. */
const PATIENCE = 5000;

/** Runs what outlasts its command, and goes on with it after a restart. */
export class TaskRunner {
  private readonly queues = new Map<
    string,
    Pick<TaskQueue<never, never>, 'open' | 'tidy' | 'close'>
  >();

  constructor(private readonly ground: TaskGround) {}

  /** For parts, while they start. The name is stored with the tasks and names their folder. */
  define<Input, State>(name: string, kind: TaskKind<Input, State>): TaskQueue<Input, State> {
    if (this.queues.has(name)) throw new Error(`Tasks of the kind "${name}" are defined twice`);
    const queue = new TaskQueue(this.ground, name, kind);
    this.queues.set(name, queue);
    return queue;
  }

  open(): void {
    for (const queue of this.queues.values()) queue.open();
  }

  tidy(): void {
    for (const queue of this.queues.values()) queue.tidy();
  }

  async close(): Promise<void> {
    const closed = Promise.all([...this.queues.values()].map((queue) => queue.close()));
    await within(closed, PATIENCE);
  }
}
