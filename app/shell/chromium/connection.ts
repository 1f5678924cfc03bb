/*
 * Carries many sessions over one pipe. `send` numbers a command, writes it as JSON and keeps its
 * promise in `pending`; the answer goes to the session named by its `sessionId` and settles the
 * promise with that number. Messages without a number are events for the listeners of their
 * method. When the pipe closes, the known sessions end, which rejects what is still pending.
 */
import type { Disposer } from '../api';
import type { PipeTransport } from './transport';

interface Pending {
  method: string;
  params: object;
  resolve: (result: never) => void;
  reject: (error: Error) => void;
}

interface Incoming {
  id?: number;
  method?: string;
  sessionId?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

/** The browser's debugging protocol: one session for the browser, one more for each page. */
export class Connection {
  readonly browser: Session;
  readonly closed: Promise<void>;
  private readonly sessions = new Map<string, Session>();

  constructor(private readonly transport: PipeTransport) {
    // A message without `sessionId` belongs to this session: `receive` looks it up under the same
    // key.
    this.browser = new Session('', (text) => transport.send(text));
    this.sessions.set('', this.browser);
    transport.onMessage = (text) => this.receive(JSON.parse(text) as Incoming);
    this.closed = new Promise((resolve) => {
      transport.onClose = () => {
        for (const session of this.sessions.values()) session.end();
        resolve();
      };
    });
  }

  /**
   * One object for each id keeps a page's listeners and pending commands together. After `forget`,
   * the same id gets a new one.
   */
  session(id: string): Session {
    const known = this.sessions.get(id);
    if (known) return known;
    const session = new Session(id, (text) => this.transport.send(text));
    this.sessions.set(id, session);
    return session;
  }

  /**
   * Ends the session first: once it is out of the map, no answer reaches it, and its promises
   * would never settle.
   */
  forget(id: string): void {
    this.sessions.get(id)?.end();
    this.sessions.delete(id);
  }

  private receive(message: Incoming): void {
    this.sessions.get(message.sessionId ?? '')?.receive(message);
  }
}

/** All else that a page was told outlasts its crash, whatever the browser answers. */
const LOST_IN_CRASH = /^Runtime\.(enable|addBinding)$/;

/**
 * Counts for all sessions together, so no two commands on the pipe share a number.
 */
let lastId = 0;

export class Session {
  private readonly pending = new Map<number, Pending>();
  private readonly listeners = new Map<string, Set<(params: never) => void>>();
  private ended = false;

  constructor(
    readonly id: string,
    private readonly write: (text: string) => void,
  ) {}

  /** Rejects when the browser refuses the command, or when the page or the browser is gone. */
  send<Result = unknown>(method: string, params: object = {}): Promise<Result> {
    if (this.ended) return Promise.reject(new Error(`${method}: the page is gone`));
    const id = ++lastId;
    this.write(JSON.stringify({ id, method, params, sessionId: this.id || undefined }));
    return new Promise<Result>((resolve, reject) =>
      this.pending.set(id, { method, params, resolve, reject }),
    );
  }

  /** For commands whose failure only means that the page has gone meanwhile. */
  post(method: string, params: object = {}): void {
    this.send(method, params).catch(() => {});
  }

  on<Params>(method: string, listener: (params: Params) => void): Disposer {
    // In a set, a function added twice for one method is called once, and either disposer removes
    // it.
    const listeners = this.listeners.get(method) ?? new Set();
    this.listeners.set(method, listeners);
    listeners.add(listener);
    return () => listeners.delete(listener);
  }

  receive(message: Incoming): void {
    if (message.id === undefined) {
      for (const listener of this.listeners.get(message.method ?? '') ?? []) {
        listener(message.params as never);
      }
      return;
    }
    const pending = this.pending.get(message.id);
    this.pending.delete(message.id);
    if (!message.error) return pending?.resolve(message.result as never);
    if (!pending) return;
    const { method, params, reject } = pending;
    if (message.error.message === 'Target crashed' && LOST_IN_CRASH.test(method)) {
      // Goes out under a new number, while the first caller's promise is still rejected. A crash
      // answer to `Runtime.enable` repeats it, one to `Page.enable` doesn't.
      this.post(method, params);
    }
    reject(new Error(`${method}: ${message.error.message}`));
  }

  end(): void {
    this.ended = true;
    for (const { method, reject } of this.pending.values()) {
      reject(new Error(`${method}: the page is gone`));
    }
    this.pending.clear();
  }
}
