import { AccountRefusal, type AccountService } from './accountService';
import type { KnownSession, Session } from './records';

const CHECK_INTERVAL = 20_000;
/** Tickets are replaced when this part of their life is left, or this time. */
const EARLIEST = 10 * 60;

/** Holds the session's tickets and replaces them before they end. */
export class TicketKeeper {
  private session_: KnownSession | undefined;
  private received = 0;
  private refreshing: Promise<Session> | undefined;
  private timer: NodeJS.Timeout | undefined;

  constructor(
    private readonly accounts: AccountService,
    private readonly listener: {
      onFresh(session: Session): void;
      /** The service doesn't know the session any more. */
      onRefused(refusal: AccountRefusal): void;
    },
    private readonly interval = CHECK_INTERVAL,
  ) {}

  get session(): KnownSession | undefined {
    return this.session_;
  }

  keep(session: KnownSession): void {
    this.take(session);
    clearInterval(this.timer);
    this.timer = setInterval(() => {
      if (this.isAging()) void this.refresh().catch(() => undefined);
    }, this.interval);
  }

  release(): void {
    clearInterval(this.timer);
    this.session_ = undefined;
  }

  /** Callers at the same time share one request. */
  refresh(): Promise<Session> {
    this.refreshing ??= this.replaceTickets().finally(() => (this.refreshing = undefined));
    return this.refreshing;
  }

  private async replaceTickets(): Promise<Session> {
    const old = this.session_;
    if (!old) throw new Error('Nobody is signed in');
    try {
      const fresh = await this.accounts.refresh(old);
      if (this.session_ !== old) throw new Error('The session ended meanwhile');
      this.take(fresh);
      this.listener.onFresh(fresh);
      return fresh;
    } catch (error) {
      if (error instanceof AccountRefusal && this.session_ === old) {
        this.release();
        this.listener.onRefused(error);
      }
      throw error;
    }
  }

  private take(session: KnownSession): void {
    this.session_ = session;
    this.received = Date.now() / 1000;
  }

  private isAging(): boolean {
    if (!this.session_) return false;
    const { expires = 0 } = this.session_;
    const margin = Math.min(EARLIEST, (expires - this.received) / 4);
    return expires - Date.now() / 1000 <= margin;
  }
}
