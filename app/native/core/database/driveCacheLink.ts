import { WorkerLink } from '@base/worker';
import { CommandFailure, coreCodes } from '../coreCodes';
import type { DriveCache } from './driveCache';

type Method = Exclude<keyof DriveCache, 'recover' | 'flush'>;

export interface CacheCall {
  id: number;
  name: Method;
  args: unknown[];
}

export interface CacheAnswer {
  id: number;
  result?: unknown;
  error?: string;
}

const CLOSING_TIME = 2000;
/** Far more than the longest list takes. */
const PATIENCE = 60_000;

interface Waiting {
  limit: NodeJS.Timeout;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/**
 * The local database, which lives in a thread of its own: reading a long list and sorting it never
 * holds up the windows. Calls are carried out in their order.
 */
export class DriveCacheLink {
  private readonly waiting_ = new Map<number, Waiting>();
  private lastId_ = 0;
  private path_ = '';
  private isOpen_ = false;
  private readonly link_ = new WorkerLink<CacheCall, CacheAnswer>(
    'driveCache',
    (answers) => answers.forEach((answer) => this.receive_(answer)),
    (reason) => this.lose_(reason),
  );

  constructor(private readonly log_: (message: string) => void) {}

  open(path: string): void {
    if (path === this.path_ && this.isOpen_) return;
    this.path_ = path;
    this.isOpen_ = true;
    this.send_('open', [path]).catch((error: Error) => this.log_(error.message));
  }

  call<Name extends Method>(
    name: Name,
    ...args: Parameters<DriveCache[Name]>
  ): Promise<ReturnType<DriveCache[Name]>> {
    this.open(this.path_);
    return this.send_(name, args) as Promise<ReturnType<DriveCache[Name]>>;
  }

  /** What was asked for before is still done, as far as it takes no longer than a moment. */
  close(): void {
    const end = () => {
      clearTimeout(limit);
      void this.link_.close();
      this.lose_(new CommandFailure(coreCodes.closed));
    };
    const limit = setTimeout(end, CLOSING_TIME);
    if (this.isOpen_) this.send_('close', []).then(end, end);
    else end();
  }

  private send_(name: Method, args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const id = ++this.lastId_;
      const giveUp = () => this.receive_({ id, error: 'The local database does not answer' });
      this.waiting_.set(id, { resolve, reject, limit: setTimeout(giveUp, PATIENCE).unref() });
      this.link_.setBusy(true);
      this.link_.send({ id, name, args });
    });
  }

  private receive_({ id, result, error }: CacheAnswer): void {
    const waiting = this.waiting_.get(id);
    this.waiting_.delete(id);
    clearTimeout(waiting?.limit);
    if (this.waiting_.size === 0) this.link_.setBusy(false);
    if (error) waiting?.reject(new Error(error));
    else waiting?.resolve(result);
  }

  /** The next call starts the thread again. */
  private lose_(reason: Error): void {
    this.isOpen_ = false;
    const waiting = [...this.waiting_.values()];
    this.waiting_.clear();
    for (const { reject, limit } of waiting) {
      clearTimeout(limit);
      reject(reason);
    }
  }
}
