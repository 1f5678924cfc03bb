import { openPort } from '@base/worker/port';
import { ConnectionPool } from './connectionPool';
import type { Proxy } from '@base/http';
import { withoutPath } from '@base/log/withoutPath';
import { TransferError } from './transferError';

export interface RunningTask {
  /** Answers what the service says of the end, if that matters. */
  run(): Promise<string | void>;
  stop(): void;
}

export type TaskRequest<Order> =
  | { type: 'start'; id: number; order: Order; proxy: Proxy | undefined }
  | { type: 'stop'; id: number }
  | { type: 'proxy'; proxy: Proxy | undefined };

export type TaskEvent<Progress> =
  | { id: number; progress: Progress }
  | { id: number; code: number; message: string }
  | { trace: string };

const REPORT_INTERVAL = 250;
/** Reports that say nothing new. A longer silence shows that the tasks may wait for a server that is away. */
const MOST_REPEATS = 8;
const LOOK_INTERVAL = 1_000;
/** Every running task holds files, connections and buffers; the others wait for their turn. */
const MOST_AT_ONCE = 16;

/** The main part of an engine's worker program: runs tasks and reports on them until it is ended. */
export function runTasks<Order, Task extends RunningTask, Progress>(
  create: (order: Order, connections: ConnectionPool) => Task,
  progressOf: (task: Task) => Progress,
  unexpected: () => TransferError,
): void {
  const port = openPort<TaskRequest<Order>, TaskEvent<Progress>>();
  const connections = new ConnectionPool();
  const waiting = new Map<number, Order>();
  const tasks = new Map<number, Task>();
  let events: TaskEvent<Progress>[] = [];
  let lastReport = '';
  let repeats = 0;

  port.on('message', (requests: TaskRequest<Order>[]) => {
    for (const request of requests) {
      if (request.type === 'start') waiting.set(request.id, request.order);
      if (request.type === 'stop' && !waiting.delete(request.id)) tasks.get(request.id)?.stop();
      if (request.type !== 'stop') connections.proxy = request.proxy;
    }
    startWaiting();
  });

  setInterval(() => {
    const progress = [...tasks].map(([id, task]) => ({ id, progress: progressOf(task) }));
    const report = JSON.stringify(progress);
    repeats = report === lastReport ? repeats + 1 : 0;
    lastReport = report;
    if (progress.length > 0 && repeats <= MOST_REPEATS) port.postMessage(progress);
  }, REPORT_INTERVAL);

  setInterval(() => connections.closeStranded(), LOOK_INTERVAL);

  function startWaiting(): void {
    for (const [id, order] of waiting) {
      if (tasks.size >= MOST_AT_ONCE) return;
      waiting.delete(id);
      void run(id, order);
    }
  }

  async function run(id: number, order: Order): Promise<void> {
    try {
      const task = create(order, connections);
      tasks.set(id, task);
      const message = (await task.run()) ?? '';
      tell({ id, code: 0, message });
    } catch (error) {
      const failure = error instanceof TransferError ? error : unexpected();
      if (failure !== error) tell({ trace: `task ${id}: ${withoutPath(error)}` });
      tell({ id, code: failure.code, message: failure.message });
    } finally {
      tasks.delete(id);
      startWaiting();
    }
  }

  /** Ends that come together are told together. */
  function tell(event: TaskEvent<Progress>): void {
    events.push(event);
    if (events.length > 1) return;
    setImmediate(() => {
      port.postMessage(events);
      events = [];
    });
  }
}
