/*
 * Turns messages to and from a hidden window into promises. ask_ numbers a request, keeps its
 * resolve and reject in pending_ and sends it once loaded_ has resolved; settle_ finds the entry
 * again by the reply's id. A reload, a failed load or a closed window rejects what is still
 * pending, and after the last two every further question is refused at once.
 */
import type { Shell, ShellWindow } from '@shell/api';
import { logger, within } from '../common';
import { WORKER_CHANNEL, type WorkerReply, type WorkerRequest } from './workerMessages';

interface Pending {
  resolve(value: unknown): void;
  reject(error: Error): void;
}

const LONGEST_CLOSE = 2000;

/**
 * Owns the hidden page that keeps the preferences, and asks it. The page opens when it is told to,
 * since the browser opens one page after another; questions wait for it.
 */
export class WorkerService {
  private window_: ShellWindow | undefined;
  private readonly pending_ = new Map<number, Pending>();
  private nextId_ = 0;
  private closed_ = false;
  /**
   * Must come before loaded_: fields are initialized in order, and the promise below replaces this
   * function at once. The other way round, the empty one would win and no question would be sent.
   */
  private announceLoaded_: () => void = () => {};
  private readonly loaded_ = new Promise<void>((resolve) => (this.announceLoaded_ = resolve));

  constructor(private readonly shell_: Shell) {
    shell_.messages.on(WORKER_CHANNEL, (sender, reply) => {
      if (sender.window === this.window_) this.settle_(reply as WorkerReply | null);
    });
  }

  /** Opens the page. Resolves when it answers questions. */
  initialize(): Promise<void> {
    if (this.window_ || this.closed_) return this.loaded_;
    const options = { name: 'worker', hidden: true, show: false, preload: '' };
    this.window_ = this.shell_.createWindow(options);
    this.window_.once('closed', () => this.end_());
    this.window_.once('did-finish-load', () => {
      this.announceLoaded_();
      // A later load means a fresh page that knows nothing of earlier requests. The listener is
      // added during the first load, which must not reject the questions that waited for it.
      this.window_?.on('did-finish-load', () => this.failPending_('The preferences started anew'));
    });
    this.window_.loadPage('worker/index.html').catch((error: unknown) => {
      logger.error(`[preferences] the page can't be loaded: ${String(error)}`);
      this.end_();
    });
    return this.loaded_;
  }

  getPreference(key: string): Promise<unknown> {
    return this.ask_({ cmd: 'get', key });
  }

  setPreference(key: string, value: unknown): Promise<unknown> {
    return this.ask_({ cmd: 'set', key, value });
  }

  deletePreference(key: string): Promise<unknown> {
    return this.ask_({ cmd: 'del', key });
  }

  async close(): Promise<void> {
    const window = this.window_;
    if (window && !window.isDestroyed) {
      // Listens before destroy(), which may raise 'closed' at once.
      const closed = new Promise<void>((resolve) => window.once('closed', resolve));
      window.destroy();
      await within(closed, LONGEST_CLOSE);
    }
    this.end_();
  }

  private ask_(request: Pick<WorkerRequest, 'cmd' | 'key' | 'value'>): Promise<unknown> {
    if (this.closed_) return Promise.reject(new Error('The preferences are closed'));
    const id = this.nextId_++;
    // Registered before the page is loaded, so end_ can also reject a question that was not sent
    // yet.
    const answer = new Promise((resolve, reject) => this.pending_.set(id, { resolve, reject }));
    void this.loaded_.then(() =>
      this.window_?.send(WORKER_CHANNEL, { id, category: 'preference', ...request }),
    );
    // Logs, and keeps an ignored failure from becoming an unhandled rejection; callers get
    // `answer` itself and still see it reject.
    answer.catch((error: unknown) => {
      logger.error(`[preferences] ${request.cmd} ${request.key} failed: ${String(error)}`);
    });
    return answer;
  }

  private settle_(reply: WorkerReply | null): void {
    // A null reply gives Number(undefined), which is NaN and no key here.
    const pending = this.pending_.get(Number(reply?.id));
    if (!reply || !pending) return;
    this.pending_.delete(reply.id);
    if (reply.error) pending.reject(new Error(reply.error));
    else pending.resolve(reply.value);
  }

  private end_(): void {
    this.closed_ = true;
    this.failPending_('The preferences are closed');
  }

  private failPending_(reason: string): void {
    for (const { reject } of this.pending_.values()) reject(new Error(reason));
    this.pending_.clear();
  }
}
