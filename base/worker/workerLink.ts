import { serverAnswers, ServerAwayError } from '../mounts';
import { startProcess, startWorker, type RunningWorker } from './startWorker';
import type { WorkerName } from './workerPrograms';

/** So much is worth sending before the turn ends: the program can begin. */
const LARGEST_BATCH = 50;
/** Milliseconds: a program that is at work and says nothing for so long may stand still. */
const LONGEST_SILENCE = 5000;
/** Milliseconds without work, after which a process ends. */
const LONGEST_REST = 30_000;

/**
 * Messages to and from a worker program. Requests of one turn go out together: a thousand small
 * files are no thousand messages. The program starts with the first request, and again after it died.
 * For the files of a server it is a process, which is ended when that server is away.
 */
export class WorkerLink<Request, Event> {
  private worker?: RunningWorker;
  private requests: Request[] = [];
  private isBusy = false;
  private watch?: NodeJS.Timeout;
  private rest?: NodeJS.Timeout;
  private wasHeard = false;

  /** `lost` is told that the program died, and with it all that it was doing. */
  constructor(
    private readonly name: WorkerName,
    private readonly receive: (events: Event[]) => void,
    private readonly lost: (reason: Error) => void,
    /** Where the server is mounted. */
    private readonly server?: string,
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
    if (!this.server) return;
    clearTimeout(this.rest);
    if (isBusy) {
      this.watch ??= setInterval(() => void this.look(), LONGEST_SILENCE).unref();
    } else {
      this.stopWatching();
      this.rest = setTimeout(() => void this.close(), LONGEST_REST).unref();
    }
  }

  async close(): Promise<void> {
    const { worker } = this;
    this.worker = undefined;
    this.requests = [];
    this.stopWatching();
    await worker?.terminate();
  }

  private flush(): void {
    const answers = this.server ? serverAnswers(this.server) : undefined;
    if (!answers) this.post();
    // One that is only slow to answer still lets the work go on.
    else void answers.then((isThere) => (isThere || this.wasHeard ? this.post() : this.giveUp()));
  }

  private post(): void {
    if (this.requests.length > 0) this.open().postMessage(this.requests);
    this.requests = [];
  }

  private async look(): Promise<void> {
    const { worker, wasHeard } = this;
    this.wasHeard = false;
    if (!worker || wasHeard || (await serverAnswers(this.server!)) !== false) return;
    if (this.worker === worker && !this.wasHeard) this.giveUp();
  }

  private giveUp(): void {
    void this.close();
    this.lost(new ServerAwayError());
  }

  private stopWatching(): void {
    clearInterval(this.watch);
    this.watch = undefined;
    this.wasHeard = false;
  }

  private open(): RunningWorker {
    if (this.worker) return this.worker;
    const start = this.server ? startProcess : startWorker;
    const worker = start(
      this.name,
      (events) => {
        this.wasHeard = true;
        this.receive(events as Event[]);
      },
      (reason) => {
        if (this.worker !== worker) return;
        this.worker = undefined;
        this.lost(reason);
      },
    );
    if (!this.isBusy) worker.unref();
    this.worker = worker;
    return worker;
  }
}
