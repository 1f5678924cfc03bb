import { compileSooner } from '@base/compileSooner';
import { WorkerLink } from '@base/worker';
import { readProxy, type Proxy } from '@base/http';
import type { TaskEvent, TaskRequest } from './taskRunner';
import type { TransferError } from './transferError';

/**
 * An engine's side of its worker program: tasks are started and stopped by messages, and a stopped
 * task says nothing more.
 */
export class TransferTasks<Order extends object, Progress> {
  private readonly orders = new Map<number, Order>();
  private readonly ids = new Map<Order, number>();
  private readonly link: WorkerLink<TaskRequest<Order>, TaskEvent<Progress>>;
  private lastId = 0;
  private proxy?: Proxy;

  constructor(
    worker: 'upload' | 'download',
    private readonly told: {
      progress(order: Order, progress: Progress): void;
      finished(order: Order, code: number, message: string): void;
      trace(text: string): void;
    },
    unexpected: () => TransferError,
  ) {
    this.link = new WorkerLink(
      worker,
      (events) => events.forEach((event) => this.receive(event)),
      (reason) => {
        told.trace(`The ${worker} program died: ${reason.message}`);
        const { code, message } = unexpected();
        for (const id of [...this.orders.keys()]) this.receive({ id, code, message });
      },
    );
  }

  start(order: Order): void {
    compileSooner();
    const id = (this.lastId += 1);
    this.orders.set(id, order);
    this.ids.set(order, id);
    this.link.setBusy(true);
    this.link.send({ type: 'start', id, order, proxy: this.proxy });
  }

  /** Answers whether the task was running. */
  stop(order: Order): boolean {
    const id = this.ids.get(order);
    if (id === undefined) return false;
    this.link.send({ type: 'stop', id });
    this.forget(id, order);
    return true;
  }

  setProxy(address: string, port: number, user: string, password: string): void {
    this.proxy = readProxy(address, port, user, password);
    if (this.orders.size > 0) this.link.send({ type: 'proxy', proxy: this.proxy });
  }

  close(): void {
    void this.link.close();
  }

  private receive(event: TaskEvent<Progress>): void {
    if ('trace' in event) {
      this.told.trace(event.trace);
      return;
    }
    const order = this.orders.get(event.id);
    if (!order) return;
    if ('progress' in event) {
      this.told.progress(order, event.progress);
      return;
    }
    this.forget(event.id, order);
    this.told.finished(order, event.code, event.message);
  }

  private forget(id: number, order: Order): void {
    this.orders.delete(id);
    this.ids.delete(order);
    if (this.orders.size === 0) this.link.setBusy(false);
  }
}
