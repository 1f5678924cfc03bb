import type { Database } from './database';
import { newKey } from './keys';
import type { TeamMember } from './teams';

export interface TeamInvitation {
  key: string;
  space: number;
  inviter: number;
  /** 1: a manager decides about each who comes. */
  needs_review: number;
  ends: number;
}

/** Links into teams. One ends when whoever gave it manages the team no longer. */
export class TeamInvitations {
  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  add(space: number, inviter: number, needsReview: boolean, lifetime: number): string {
    const key = newKey();
    this.database
      .prepare('INSERT INTO team_invitations VALUES (?, ?, ?, ?, ?)')
      .run(key, space, inviter, Number(needsReview), this.now() + lifetime);
    return key;
  }

  find(key: string): TeamInvitation | undefined {
    return this.database
      .prepare<[string, number], TeamInvitation>(
        'SELECT * FROM team_invitations WHERE key = ? AND ends > ?',
      )
      .get(key, this.now());
  }

  /** Its time counts anew. */
  change({ key }: TeamInvitation, needsReview: boolean, lifetime: number): void {
    this.database
      .prepare('UPDATE team_invitations SET needs_review = ?, ends = ? WHERE key = ?')
      .run(Number(needsReview), this.now() + lifetime, key);
  }

  /**
   * Whoever is put out of the team needs a new one. The one by which they came ends for all, as they could
   * use it under another name. Answers whether it still held.
   */
  closeAllTo({ space, uin, invitation }: TeamMember): boolean {
    const { changes } = this.database
      .prepare('DELETE FROM team_invitations WHERE key = ? AND ends > ?')
      .run(invitation, this.now());
    this.database
      .prepare(
        `INSERT OR IGNORE INTO closed_team_invitations (invitation, uin)
         SELECT key, ? FROM team_invitations WHERE space = ?`,
      )
      .run(uin, space);
    return changes > 0;
  }

  isClosedTo({ key }: TeamInvitation, uin: number): boolean {
    return Boolean(
      this.database
        .prepare('SELECT 1 FROM closed_team_invitations WHERE invitation = ? AND uin = ?')
        .get(key, uin),
    );
  }

  removeEnded(): void {
    this.database.prepare('DELETE FROM team_invitations WHERE ends <= ?').run(this.now());
  }
}
