import type { Worker } from 'node:worker_threads';
import { startWorker } from './startWorker';
import type { WorkerName } from './workerPrograms';

/** So much is worth sending before the turn ends: the program can begin. */
const LARGEST_BATCH = 50;

/**
 * Messages to and from a worker program. Requests of one turn go out together: a thousand small
 * files are no thousand messages. The program starts with the first request, and again after it died.
 */
export class WorkerLink<Request, Event> {
  private worker?: Worker;
  private requests: Request[] = [];
  private isBusy = false;

  /** `lost` is told that the program died, and with it all that it was doing. */
  constructor(
    private readonly name: WorkerName,
    private readonly receive: (events: Event[]) => void,
    private readonly lost: (reason: Error) => void,
  ) {}

  send(request: Request): void {
    this.requests.push(request);
    if (this.requests.length === 1) setImmediate(() => this.flush());
    if (this.requests.length === LARGEST_BATCH) this.flush();
  }

  /** Only a busy program keeps the process alive. */
  setBusy(isBusy: boolean): void {
    this.isBusy = isBusy;
    if (isBusy) this.worker?.ref();
    else this.worker?.unref();
  }

  async close(): Promise<void> {
    const { worker } = this;
    this.worker = undefined;
    this.requests = [];
    await worker?.terminate();
  }

  private flush(): void {
    if (this.requests.length > 0) this.open().postMessage(this.requests);
    this.requests = [];
  }

  private open(): Worker {
    if (this.worker) return this.worker;
    const worker = startWorker(this.name);
    worker.on('message', this.receive);
    worker.on('error', (reason) => {
      if (this.worker !== worker) return;
      this.worker = undefined;
      this.lost(reason);
    });
    if (!this.isBusy) worker.unref();
    this.worker = worker;
    return worker;
  }
}
