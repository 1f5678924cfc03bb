import type { Database } from './database';
import { TeamLevel } from './teams';

/** What `notice_type` of the commands means. */
export const NoticeType = { folder: 1, role: 2, wish: 3, joined: 4, invitation: 5 } as const;

/** What became of a wish to join, as the commands say it. */
export const Decision = { agreed: 3, refused: 4 } as const;

export interface NewNotice {
  /** The team's space. */
  space: number;
  type: (typeof NoticeType)[keyof typeof NoticeType];
  text: string;
  /** Whose deed it tells; of a wish to join, who wishes it. */
  by: number;
  /** Members who get it. A wish goes to the managers and waits for one of them. */
  to: number[];
  /** Who gave the invitation that led to a wish. */
  inviter?: number;
  /** The key of that one. */
  invitation?: string;
  /** Key of the folder that it is about. */
  folder?: string;
}

export interface TeamNotice extends Omit<NewNotice, 'to' | 'inviter' | 'invitation' | 'folder'> {
  id: number;
  time: number;
  inviter: number | null;
  invitation: string | null;
  folder: string | null;
  /** Of a wish that was decided: one of `Decision`, and who decided. */
  decision: number | null;
  decider: number | null;
}

/** What the members of a team are told. Each has the notices until they delete them or leave. */
export class TeamNotices {
  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  add({ to, ...notice }: NewNotice): void {
    const { lastInsertRowid } = this.database
      .prepare(
        `INSERT INTO team_notices (space, type, text, by, inviter, invitation, folder, time)
         VALUES (@space, @type, @text, @by, @inviter, @invitation, @folder, @time)`,
      )
      .run({ inviter: null, invitation: null, folder: null, ...notice, time: this.now() });
    const give = this.database.prepare(
      `INSERT OR IGNORE INTO received_team_notices (member, notice)
       SELECT id, ? FROM team_members WHERE space = ? AND uin = ?`,
    );
    for (const uin of to) give.run(lastInsertRowid, notice.space, uin);
  }

  /** A member who has become a manager may decide what waits. */
  giveOpenWishes(space: number, uin: number): void {
    this.database
      .prepare(
        `INSERT OR IGNORE INTO received_team_notices (member, notice)
         SELECT team_members.id, team_notices.id FROM team_members JOIN team_notices USING (space)
         WHERE space = ? AND uin = ? AND type = ${NoticeType.wish} AND decision IS NULL`,
      )
      .run(space, uin);
  }

  /** Whether a manager still has the person's wish before them. */
  hasOpenWish(space: number, by: number): boolean {
    return Boolean(
      this.database
        .prepare(
          `SELECT 1 FROM team_notices JOIN received_team_notices ON notice = team_notices.id
             JOIN team_members ON team_members.id = member
           WHERE team_notices.space = ? AND by = ? AND type = ${NoticeType.wish}
             AND decision IS NULL AND level <= ${TeamLevel.manager}`,
        )
        .get(space, by),
    );
  }

  byId(id: number): TeamNotice | undefined {
    return this.database
      .prepare<[number], TeamNotice>('SELECT * FROM team_notices WHERE id = ?')
      .get(id);
  }

  /** A page of the member's that are older than `before`, the newest first. All older ones count as read then. */
  read(member: number, before: number, count: number): TeamNotice[] {
    this.database
      .prepare(
        'UPDATE received_team_notices SET was_read = 1 WHERE member = ? AND notice < ? AND NOT was_read',
      )
      .run(member, before);
    return this.database
      .prepare<[number, number, number], TeamNotice>(
        `SELECT team_notices.* FROM received_team_notices JOIN team_notices ON id = notice
         WHERE member = ? AND notice < ? ORDER BY notice DESC LIMIT ?`,
      )
      .all(member, before, count);
  }

  hasOlder(member: number, than: number): boolean {
    return Boolean(
      this.database
        .prepare('SELECT 1 FROM received_team_notices WHERE member = ? AND notice < ?')
        .get(member, than),
    );
  }

  counts(member: number): { unread: number; undecided: number } {
    return this.database
      .prepare<[number], { unread: number; undecided: number }>(
        `SELECT count(*) FILTER (WHERE NOT was_read) AS unread,
           count(*) FILTER (WHERE type = ${NoticeType.wish} AND decision IS NULL) AS undecided
         FROM received_team_notices JOIN team_notices ON id = notice WHERE member = ?`,
      )
      .get(member)!;
  }

  decide(id: number, decision: number, decider: number): void {
    this.database
      .prepare('UPDATE team_notices SET decision = ?, decider = ? WHERE id = ?')
      .run(decision, decider, id);
  }

  /** Somebody who asked to join has come in by another invitation. */
  fulfilWishes(space: number, by: number, decider: number): void {
    this.database
      .prepare(
        `UPDATE team_notices SET decision = ${Decision.agreed}, decider = ?
         WHERE space = ? AND by = ? AND type = ${NoticeType.wish} AND decision IS NULL`,
      )
      .run(decider, space, by);
  }

  /** Takes notices from this member only. */
  remove(member: number, id: number): void {
    this.database
      .prepare('DELETE FROM received_team_notices WHERE member = ? AND notice = ?')
      .run(member, id);
  }

  /** All up to the notice `latest`. */
  removeAll(member: number, latest = Number.MAX_SAFE_INTEGER): void {
    this.database
      .prepare('DELETE FROM received_team_notices WHERE member = ? AND notice <= ?')
      .run(member, latest);
  }

  /** Those that no member has any more. Whoever still wishes to join may ask again. */
  removeUnheld(): void {
    this.database.exec(
      `DELETE FROM team_notices
       WHERE NOT EXISTS (SELECT 1 FROM received_team_notices WHERE notice = team_notices.id)`,
    );
  }
}
