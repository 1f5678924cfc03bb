/*
 * Keeps accounts and their small keyed values in the database. Accounts are found by number, or by
 * kind and name together, and the lookups give `undefined` when there is no such row. The setters
 * update by number and do nothing, without an error, when that number is unknown.
 */
import { randomInt } from 'node:crypto';
import type { Database } from './database';
import { newKey } from './keys';

export type AccountKind = 'kesh' | 'tolli';

export interface Account {
  uin: number;
  kind: AccountKind;
  /** What its owner types to sign in. */
  name: string;
  nickname: string;
  openid: string;
  /** Salted slow hash. */
  password: string;
  /** Salted slow hash of the second password that some operations ask for. */
  independent_password: string | null;
  total_space: number;
  first_sign_in_ended: number;
  created: number;
}

export interface NewAccount {
  kind: AccountKind;
  name: string;
  nickname: string;
  /**
   * Must be hashed already: `add` stores it unchanged.
   */
  password: string;
  totalSpace: number;
}

export class Accounts {
  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  add(account: NewAccount): Account {
    const uin = this.freeUin();
    this.database
      .prepare(
        `INSERT INTO accounts (uin, kind, name, nickname, openid, password, total_space, created)
         VALUES (@uin, @kind, @name, @nickname, @openid, @password, @totalSpace, @created)`,
      )
      .run({ ...account, uin, openid: newKey(), created: this.now() });
    // Read back from the table, so the result also has the columns that the insert doesn't name.
    return this.byUin(uin)!;
  }

  byUin(uin: number): Account | undefined {
    return this.database
      .prepare<[number], Account>('SELECT * FROM accounts WHERE uin = ?')
      .get(uin);
  }

  byName(kind: AccountKind, name: string): Account | undefined {
    return this.database
      .prepare<[string, string], Account>('SELECT * FROM accounts WHERE kind = ? AND name = ?')
      .get(kind, name);
  }

  endFirstSignIn(uin: number): void {
    // The second condition makes repeated calls harmless: a row already marked isn't written
    // again.
    this.database
      .prepare(
        'UPDATE accounts SET first_sign_in_ended = 1 WHERE uin = ? AND first_sign_in_ended = 0',
      )
      .run(uin);
  }

  setTotalSpace(uin: number, bytes: number): void {
    this.database.prepare('UPDATE accounts SET total_space = ? WHERE uin = ?').run(bytes, uin);
  }

  /**
   * `null` takes the second password away.
   */
  setIndependentPassword(uin: number, hash: string | null): void {
    this.database
      .prepare('UPDATE accounts SET independent_password = ? WHERE uin = ?')
      .run(hash, uin);
  }

  /** Values that the account keeps for its owner, by key. */
  value(uin: number, key: string): string | undefined {
    return this.database
      .prepare<[number, string]>('SELECT value FROM account_values WHERE uin = ? AND key = ?')
      .pluck()
      .get(uin, key) as string | undefined;
  }

  countValues(uin: number): number {
    return this.database
      .prepare<[number]>('SELECT count(*) FROM account_values WHERE uin = ?')
      .pluck()
      .get(uin) as number;
  }

  setValue(uin: number, key: string, value: string): void {
    // A key that the account already has gets the new value in place, so `countValues` grows only
    // with new keys.
    this.database
      .prepare(
        `INSERT INTO account_values (uin, key, value) VALUES (?, ?, ?)
         ON CONFLICT DO UPDATE SET value = excluded.value`,
      )
      .run(uin, key, value);
  }

  private freeUin(): number {
    for (;;) {
      // The upper bound is exclusive, so numbers have exactly ten digits, 1000000000 to
      // 9999999999. Most are too large for 32 bits, so bitwise operators would damage them.
      const uin = randomInt(1_000_000_000, 10_000_000_000);
      if (!this.byUin(uin)) return uin;
    }
  }
}
