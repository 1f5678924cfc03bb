import { newTicket } from '../store/keys';

/** Clients renew a token after 290 s, and ask for the password after 300 s without use. */
const LIFETIME = 305_000;

interface Holder {
  uin: number;
  session: string;
}

interface Grant extends Holder {
  issued: number;
}

/** The tokens that open safeboxes, each for one session. A restart of the service locks them all. */
export class SafeTokens {
  /** The oldest first. */
  private readonly byToken = new Map<string, Grant>();
  private readonly latestOfSession = new Map<string, Grant>();

  constructor(private readonly now: () => number) {}

  /** Earlier ones stay good: several requests may be under way with them. */
  issue({ uin, session }: Holder): string {
    for (const [token, grant] of this.byToken) {
      if (this.isAlive(grant)) break;
      this.end(token, grant);
    }
    const token = newTicket();
    const grant = { uin, session, issued: this.now() };
    this.byToken.set(token, grant);
    this.latestOfSession.set(session, grant);
    return token;
  }

  holds(holder: Holder, token: string | undefined): boolean {
    return this.opens(holder, this.byToken.get(token ?? ''));
  }

  holdsAny(holder: Holder): boolean {
    return this.opens(holder, this.latestOfSession.get(holder.session));
  }

  endAll(uin: number): void {
    for (const [token, grant] of this.byToken) if (grant.uin === uin) this.end(token, grant);
  }

  private opens({ uin, session }: Holder, grant: Grant | undefined): boolean {
    return grant?.uin === uin && grant.session === session && this.isAlive(grant);
  }

  /** A clock that was set back must not keep a safebox open. */
  private isAlive({ issued }: Grant): boolean {
    return Math.abs(this.now() - issued) < LIFETIME;
  }

  private end(token: string, grant: Grant): void {
    this.byToken.delete(token);
    if (this.latestOfSession.get(grant.session) === grant) {
      this.latestOfSession.delete(grant.session);
    }
  }
}
