import { compileSooner } from '@base/compileSooner';
import { readProxy, type Proxy } from '@base/http';
import { ServerAwayError, serverOf } from '@base/mounts';
import { WorkerLink } from '@base/worker';
import type { TaskEvent, TaskRequest } from './taskRunner';
import type { TransferError } from './transferError';

/** A worker program and what it is doing. */
interface Road<Order, Progress> {
  link: WorkerLink<TaskRequest<Order>, TaskEvent<Progress>>;
  orders: Map<number, Order>;
}

/**
 * An engine's side of its worker programs: tasks are started and stopped by messages, and a stopped
 * task says nothing more. The files of this machine have one program, and those of each server: one that
 * is away holds up none of the others.
 */
export class TransferTasks<Order extends object, Progress> {
  private readonly roads = new Map<string | undefined, Road<Order, Progress>>();
  private readonly running = new Map<Order, { id: number; road: Road<Order, Progress> }>();
  private lastId = 0;
  private proxy?: Proxy;

  constructor(
    private readonly worker: 'upload' | 'download',
    private readonly told: {
      progress(order: Order, progress: Progress): void;
      finished(order: Order, code: number, message: string): void;
      trace(text: string): void;
    },
    private readonly unexpected: () => TransferError,
  ) {}

  /** The path is the order's file or folder on this computer. */
  start(order: Order, path: string): void {
    compileSooner();
    const id = (this.lastId += 1);
    const road = this.roadTo(serverOf(path));
    road.orders.set(id, order);
    this.running.set(order, { id, road });
    road.link.setBusy(true);
    road.link.send({ type: 'start', id, order, proxy: this.proxy });
  }

  /** Answers whether the task was running. */
  stop(order: Order): boolean {
    const running = this.running.get(order);
    if (!running) return false;
    running.road.link.send({ type: 'stop', id: running.id });
    this.forget(running.id, order);
    return true;
  }

  setProxy(address: string, port: number, user: string, password: string): void {
    this.proxy = readProxy(address, port, user, password);
    for (const { link, orders } of this.roads.values()) {
      if (orders.size > 0) link.send({ type: 'proxy', proxy: this.proxy });
    }
  }

  close(): void {
    for (const { link } of this.roads.values()) void link.close();
  }

  private roadTo(server: string | undefined): Road<Order, Progress> {
    const known = this.roads.get(server);
    if (known) return known;
    const orders = new Map<number, Order>();
    const link = new WorkerLink<TaskRequest<Order>, TaskEvent<Progress>>(
      this.worker,
      (events) => events.forEach((event) => this.receive(orders, event)),
      (reason) => {
        this.told.trace(`The ${this.worker} program died: ${reason.message}`);
        const { code, message } = reason instanceof ServerAwayError ? reason : this.unexpected();
        for (const id of [...orders.keys()]) this.receive(orders, { id, code, message });
      },
      server,
    );
    const road = { link, orders };
    this.roads.set(server, road);
    return road;
  }

  private receive(orders: Map<number, Order>, event: TaskEvent<Progress>): void {
    if ('trace' in event) {
      this.told.trace(event.trace);
      return;
    }
    const order = orders.get(event.id);
    if (!order) return;
    if ('progress' in event) {
      this.told.progress(order, event.progress);
      return;
    }
    this.forget(event.id, order);
    this.told.finished(order, event.code, event.message);
  }

  private forget(id: number, order: Order): void {
    const { road } = this.running.get(order)!;
    this.running.delete(order);
    road.orders.delete(id);
    if (road.orders.size === 0) road.link.setBusy(false);
  }
}
