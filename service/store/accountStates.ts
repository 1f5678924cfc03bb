import type { SpaceCleanInfoMsg } from '@protocol';
import { AccountStatus } from '@protocol/accountStatus';
import type { Accounts } from './accounts';
import type { Database } from './database';
import type { Spaces } from './spaces';

export const DELAY_DAYS = 7;
const DAY = 24 * 60 * 60 * 1000;
const KNOWS_OF_RESET = 'ZV_SERVICE_TERMS_KNOW_RESETED';

interface StateRow {
  status: number;
  since: number;
  /** When a clean-up period ends in the freeze. */
  freezes: number;
  delays: number;
}

/**
 * Where accounts stand that were found over their space. Whoever runs the service begins a state;
 * it ends by itself once the files fit, or once the user has read of the reset.
 */
export class AccountStates {
  constructor(
    private readonly database: Database,
    private readonly accounts: Accounts,
    private readonly spaces: Spaces,
    private readonly now: () => number,
  ) {}

  of(uin: number): SpaceCleanInfoMsg & { user_status: number } {
    const row = this.database
      .prepare<[number], StateRow>('SELECT * FROM account_states WHERE uin = ?')
      .get(uin);
    if (!row || this.hasEnded(uin, row)) return { user_status: AccountStatus.normal };
    if (row.status === AccountStatus.reset) return { user_status: AccountStatus.reset };
    const daysLeft = Math.max(0, Math.ceil((row.freezes - this.now()) / DAY));
    const isRunning = row.status === AccountStatus.cleanup && daysLeft > 0;
    return {
      user_status: isRunning ? AccountStatus.cleanup : AccountStatus.frozen,
      left_cleaning_days: daysLeft,
      apply_delay_count: row.delays,
      cleaning_start_time: row.since,
    };
  }

  isFrozen(uin: number): boolean {
    return this.of(uin).user_status === AccountStatus.frozen;
  }

  /** Below 0 while there is room. */
  bytesOver(uin: number): number {
    return this.spaces.usedBy(uin) - this.accounts.byUin(uin)!.total_space;
  }

  /** `days`: the length of a clean-up period. */
  set(uin: number, status: number, days = 0): void {
    const now = this.now();
    this.database.prepare('DELETE FROM account_states WHERE uin = ?').run(uin);
    if (status === AccountStatus.normal) return;
    if (status === AccountStatus.reset) this.accounts.setValue(uin, KNOWS_OF_RESET, '');
    this.database
      .prepare('INSERT INTO account_states VALUES (?, ?, ?, ?, 0)')
      .run(uin, status, now, now + days * DAY);
  }

  /** A frozen account gets one more short clean-up period, once. */
  delayFreeze(uin: number): void {
    if (!this.isFrozen(uin)) return;
    this.database
      .prepare(
        'UPDATE account_states SET status = ?, freezes = ?, delays = 1 WHERE uin = ? AND delays = 0',
      )
      .run(AccountStatus.cleanup, this.now() + DELAY_DAYS * DAY, uin);
  }

  private hasEnded(uin: number, { status }: StateRow): boolean {
    return status === AccountStatus.reset
      ? Boolean(this.accounts.value(uin, KNOWS_OF_RESET))
      : this.bytesOver(uin) <= 0;
  }
}
