import { setTimeout as delay } from 'node:timers/promises';
import { logger } from '../common';
import { SessionRefused } from '../companions';

export interface LoginRecoveryParts {
  /** Gets fresh tickets to the network service. Rejects with `SessionRefused` when there are none. */
  refresh(): Promise<unknown>;
  /** Only a new sign-in helps. Called once. */
  giveUp(): void;
}

const NEXT_TRY = 20_000;

/** Tickets that have ended, as on a machine that slept, are replaced once before the user is asked. */
export class LoginRecovery {
  private state_: 'valid' | 'refreshing' | 'refreshed' | 'lost' = 'valid';

  constructor(private readonly parts_: LoginRecoveryParts) {}

  /** The tickets open no session any more. */
  ticketsEnded(): void {
    if (this.state_ === 'valid') void this.refresh_();
    else if (this.state_ === 'refreshed') this.giveUp_();
  }

  sessionOpened(): void {
    if (this.state_ !== 'lost') this.state_ = 'valid';
  }

  /** The user leaves the account. */
  stop(): void {
    this.state_ = 'lost';
  }

  private async refresh_(): Promise<void> {
    this.state_ = 'refreshing';
    while (this.state_ === 'refreshing') {
      try {
        await this.parts_.refresh();
        if (this.state_ === 'refreshing') this.state_ = 'refreshed';
      } catch (error) {
        if (error instanceof SessionRefused) return this.giveUp_();
        logger.error(`[relq login] no fresh tickets yet: ${String(error)}`);
        await delay(NEXT_TRY, undefined, { ref: false });
      }
    }
  }

  private giveUp_(): void {
    if (this.state_ === 'lost') return;
    this.state_ = 'lost';
    this.parts_.giveUp();
  }
}
