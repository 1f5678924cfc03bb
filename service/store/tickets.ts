import { believedTime } from './believedTime';
import type { Database } from './database';
import { newTicket, ticketDigest } from './keys';

export type TicketPurpose =
  | 'st'
  | 'stkey'
  | 'web'
  | 'code'
  | 'refresh'
  | 'account refresh'
  | 'session'
  | 'independent password'
  | 'web sign-in'
  | 'opened by client'
  | 'client sign-in'
  | 'browser'
  | 'machine';

export interface Ticket {
  uin: number;
  /** One sign-in of one person on one machine; its tickets end together. */
  session: string;
  /** Unix milliseconds. */
  expires: number;
}

/** Random tickets with an end. The store keeps only their digests. */
export class Tickets {
  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  issue(purpose: TicketPurpose, uin: number, session: string, lifetime: number): string {
    const ticket = newTicket();
    this.keep(purpose, ticket, uin, session, lifetime);
    return ticket;
  }

  /** As `issue`, for a secret that somebody else has made. It may come again. */
  keep(
    purpose: TicketPurpose,
    ticket: string,
    uin: number,
    session: string,
    lifetime: number,
  ): void {
    this.database
      .prepare(
        `INSERT OR REPLACE INTO tickets (digest, purpose, uin, session, expires)
         VALUES (?, ?, ?, ?, ?)`,
      )
      .run(ticketDigest(ticket), purpose, uin, session, this.now() + lifetime);
  }

  /** What the ticket proves; nothing when it is unknown, ended or of another purpose. */
  find(purpose: TicketPurpose, ticket: string): Ticket | undefined {
    return this.database
      .prepare<[Buffer, string, number], Ticket>(
        `SELECT uin, session, expires FROM tickets
         WHERE digest = ? AND purpose = ? AND expires > ?`,
      )
      .get(ticketDigest(ticket), purpose, this.now());
  }

  /** Whether the sign-in has a ticket of that purpose. */
  has(purpose: TicketPurpose, session: string): boolean {
    const found = this.database
      .prepare<[string, string, number]>(
        'SELECT 1 FROM tickets WHERE session = ? AND purpose = ? AND expires > ?',
      )
      .get(session, purpose, this.now());
    return found !== undefined;
  }

  /** As `find`, for tickets that count only once. */
  take(purpose: TicketPurpose, ticket: string): Ticket | undefined {
    const found = this.find(purpose, ticket);
    this.database
      .prepare('DELETE FROM tickets WHERE digest = ? AND purpose = ?')
      .run(ticketDigest(ticket), purpose);
    return found;
  }

  endSession(session: string): void {
    this.database.prepare('DELETE FROM tickets WHERE session = ?').run(session);
  }

  endAll(purpose: TicketPurpose, uin: number): void {
    this.database.prepare('DELETE FROM tickets WHERE purpose = ? AND uin = ?').run(purpose, uin);
  }

  removeEnded(): void {
    this.database
      .prepare('DELETE FROM tickets WHERE expires <= ?')
      .run(believedTime(this.database, this.now()));
  }
}
