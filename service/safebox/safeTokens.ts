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

/**
 * The tokens that open safeboxes, each for one session. The user is there while a password or a
 * renewal has brought one; tokens that only follow from others let transfers go on behind the lock.
 * A restart of the service ends them all.
 */
export class SafeTokens {
  /** The oldest first. */
  private readonly byToken = new Map<string, Grant>();
  private readonly lastSign = new Map<string, Grant>();

  constructor(private readonly now: () => number) {}

  /** For a password that was given, or a renewal. */
  issueToUser(holder: Holder): string {
    const token = this.issue(holder);
    this.lastSign.set(holder.session, this.byToken.get(token)!);
    return token;
  }

  /** Earlier ones stay good: several requests may be under way with them. */
  issue({ uin, session }: Holder): string {
    for (const [token, grant] of this.byToken) {
      if (this.isAlive(grant)) break;
      this.end(token, grant);
    }
    const token = newTicket();
    this.byToken.set(token, { uin, session, issued: this.now() });
    return token;
  }

  holds(holder: Holder, token: string | undefined): boolean {
    return this.opens(holder, this.byToken.get(token ?? ''));
  }

  isUserThere(holder: Holder): boolean {
    return this.opens(holder, this.lastSign.get(holder.session));
  }

  /** Whether a token that was held at that time is still good. */
  hasHeldSince(holder: Holder, time: number): boolean {
    for (const grant of this.byToken.values()) {
      if (this.opens(holder, grant)) return grant.issued <= time;
    }
    return false;
  }

  /** `kept`: the session whose own tokens stay good. */
  endAll(uin: number, kept?: string): void {
    for (const [token, grant] of this.byToken) {
      if (grant.uin === uin && grant.session !== kept) this.end(token, grant);
    }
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
    if (this.lastSign.get(grant.session) === grant) this.lastSign.delete(grant.session);
  }
}
