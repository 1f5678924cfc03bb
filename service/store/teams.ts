import { watermarkText } from '@protocol/watermarkText';
import type { Database } from './database';
import { asItIs, nearest, TeamLevel } from './levelQueries';
import type { Spaces } from './spaces';

export { TeamLevel };

/** A space with a quota of its own. Its top folder gives it its key and name. */
export interface Team {
  /** Also the number by which clients name the team. */
  space: number;
  /** Who made the team. */
  owner: number;
  top_folder: number;
  name: string;
  used_space: number;
  total_space: number;
  most_members: number;
  mail: string;
  phone: string;
  view_watermark: number;
  share_watermark: number;
}

export interface TeamMember {
  id: number;
  space: number;
  uin: number;
  /** As the team knows them. */
  name: string;
  /** In the whole team: creator, manager or edit. */
  level: number;
  inviter: number | null;
  /** The key of the one by which they came. */
  invitation: string | null;
  joined: number;
}

export interface TeamGroup {
  id: number;
  /** `member_group_id` of the commands: 0 for the group that holds everybody. */
  number: number;
  name: string;
  members: number;
}

type ChangingField = 'mail' | 'phone' | 'view_watermark' | 'share_watermark';

export const TEAM_SPACE = 'team';
const TEAM_BYTES = 1024 ** 4;
const MOST_MEMBERS = 200;
const ALL_MEMBERS = '全部成员';

/** Clients give the numbers up to 10000 a meaning of their own. */
const numberOfGroup = 'iif(holds_all, 0, 10000 + team_groups.id)';
const selectTeam = `SELECT teams.*, owner, top_folder, folders.name,
  used_space, total_space
  FROM teams JOIN spaces ON spaces.id = teams.space JOIN folders ON folders.id = top_folder`;
const selectGroup = `SELECT team_groups.id, ${numberOfGroup} AS number, name,
  (SELECT count(*) FROM team_group_members WHERE member_group = team_groups.id) AS members
  FROM team_groups`;

/** Teams with their members and member groups. Who may do what in a folder: `TeamLevels`. */
export class Teams {
  constructor(
    private readonly database: Database,
    private readonly spaces: Spaces,
    private readonly now: () => number,
  ) {}

  /** The creator is its first member, and proves by the phone number who may change it. */
  add(creator: number, name: string, phone: string): Team {
    const { id } = this.spaces.add(TEAM_SPACE, creator, name, TEAM_BYTES);
    this.database
      .prepare('INSERT INTO teams (space, most_members, phone) VALUES (?, ?, ?)')
      .run(id, MOST_MEMBERS, phone);
    this.database
      .prepare('INSERT INTO team_groups (space, name, holds_all) VALUES (?, ?, 1)')
      .run(id, ALL_MEMBERS);
    this.join(id, creator);
    this.setLevel(this.member(id, creator)!, TeamLevel.creator);
    return this.ofSpace(id)!;
  }

  ofSpace(space: number): Team | undefined {
    return this.database.prepare<[number], Team>(`${selectTeam} WHERE teams.space = ?`).get(space);
  }

  /** The oldest membership first. */
  ofMember(uin: number): Team[] {
    return this.database
      .prepare<[number], Team>(
        `${selectTeam} JOIN team_members ON team_members.space = teams.space
         WHERE uin = ? ORDER BY team_members.id`,
      )
      .all(uin);
  }

  member(space: number, uin: number): TeamMember | undefined {
    return this.database
      .prepare<[number, number], TeamMember>(
        'SELECT * FROM team_members WHERE space = ? AND uin = ?',
      )
      .get(space, uin);
  }

  /** What lies over each document at which the member looks, where the team wants that. */
  watermark(space: number, uin: number): string | undefined {
    return this.ofSpace(space)?.view_watermark === 1 ? this.markOf(space, uin) : undefined;
  }

  /** That of the member who shares, over all that others see of it, where the team wants that. */
  linkWatermark(space: number, maker: number): string | undefined {
    return this.ofSpace(space)?.share_watermark === 1 ? this.markOf(space, maker) : undefined;
  }

  /** The creator first, then the managers, then the others; those who came earlier first. */
  members(space: number): TeamMember[] {
    return this.database
      .prepare<[number], TeamMember>(
        'SELECT * FROM team_members WHERE space = ? ORDER BY level, id',
      )
      .all(space);
  }

  count(space: number): number {
    return this.database
      .prepare<[number]>('SELECT count(*) FROM team_members WHERE space = ?')
      .pluck()
      .get(space) as number;
  }

  /** An account that is a member already stays as it is. */
  join(
    space: number,
    uin: number,
    inviter: number | null = null,
    invitation: string | null = null,
  ): void {
    const { changes } = this.database
      .prepare(
        `INSERT INTO team_members (space, uin, name, level, inviter, invitation, joined)
         SELECT ?, uin, nickname, ${TeamLevel.edit}, ?, ?, ? FROM accounts WHERE uin = ?
         ON CONFLICT DO NOTHING`,
      )
      .run(space, inviter, invitation, this.now(), uin);
    if (changes > 0) this.putIntoGroup(this.group(space, 0)!, this.member(space, uin)!);
  }

  /** The folders that the member owns go to the creator. Their links and invitations end. */
  remove({ id, space }: TeamMember): void {
    this.database
      .prepare(
        `UPDATE OR REPLACE team_levels SET member = (
           SELECT id FROM team_members WHERE space = ? AND level = ${TeamLevel.creator})
         WHERE member = ? AND level = ${TeamLevel.owner}`,
      )
      .run(space, id);
    this.database.prepare('DELETE FROM team_members WHERE id = ?').run(id);
  }

  renameMember({ id }: TeamMember, name: string): void {
    this.database.prepare('UPDATE team_members SET name = ? WHERE id = ?').run(name, id);
  }

  /** Changes the fields that are given. */
  change(space: number, changes: Partial<Pick<Team, ChangingField>>): void {
    const { mail = null, phone = null, view_watermark = null, share_watermark = null } = changes;
    this.database
      .prepare(
        `UPDATE teams SET mail = coalesce(?, mail), phone = coalesce(?, phone),
           view_watermark = coalesce(?, view_watermark),
           share_watermark = coalesce(?, share_watermark) WHERE space = ?`,
      )
      .run(mail, phone, view_watermark, share_watermark, space);
  }

  setLevel({ id }: TeamMember, level: number): void {
    this.database.prepare('UPDATE team_members SET level = ? WHERE id = ?').run(level, id);
  }

  /** Groups of the team; the one that holds everybody comes first. */
  groups(space: number): TeamGroup[] {
    return this.database
      .prepare<[number], TeamGroup>(
        `${selectGroup} WHERE space = ? ORDER BY holds_all DESC, team_groups.id`,
      )
      .all(space);
  }

  group(space: number, number: number): TeamGroup | undefined {
    return this.database
      .prepare<[number, number], TeamGroup>(
        `${selectGroup} WHERE space = ? AND ${numberOfGroup} = ?`,
      )
      .get(space, number);
  }

  addGroup(space: number, name: string): TeamGroup {
    const id = this.database
      .prepare('INSERT INTO team_groups (space, name) VALUES (?, ?)')
      .run(space, name).lastInsertRowid;
    return this.database
      .prepare<[number | bigint], TeamGroup>(`${selectGroup} WHERE team_groups.id = ?`)
      .get(id)!;
  }

  renameGroup({ id }: TeamGroup, name: string): void {
    this.database.prepare('UPDATE team_groups SET name = ? WHERE id = ?').run(name, id);
  }

  /** Its members lose the levels that it gave them. */
  removeGroup({ id }: TeamGroup): void {
    this.database.prepare('DELETE FROM team_groups WHERE id = ?').run(id);
  }

  /**
   * What was set for the member before they left the team and came back holds again where the group would let
   * them do as much: coming back lifts no limit, and gives nobody more than their groups have.
   */
  putIntoGroup({ id: group }: TeamGroup, { id, space, uin }: TeamMember): void {
    this.database
      .prepare('INSERT OR IGNORE INTO team_group_members (member_group, member) VALUES (?, ?)')
      .run(group, id);
    const former = this.database
      .prepare<[number, number], number>(
        `SELECT folder FROM team_levels JOIN folders ON folders.id = folder
         WHERE member = ? AND space = ? AND level > 0`,
      )
      .pluck()
      .all(-uin, space);
    if (former.length === 0) return;
    this.database
      .prepare(
        `${nearest} UPDATE OR IGNORE team_levels SET member = @id
         WHERE member = -@uin AND EXISTS (SELECT 1 FROM held
           WHERE start = folder AND member_group = @group AND held.level <= team_levels.level)`,
      )
      .run({ folder: JSON.stringify(former), ...asItIs, id, uin, group });
  }

  takeFromGroup(group: TeamGroup, member: TeamMember): void {
    this.database
      .prepare('DELETE FROM team_group_members WHERE member_group = ? AND member = ?')
      .run(group.id, member.id);
  }

  membersOfGroup({ id }: TeamGroup): TeamMember[] {
    return this.database
      .prepare<[number], TeamMember>(
        `SELECT team_members.* FROM team_group_members
         JOIN team_members ON team_members.id = member WHERE member_group = ?`,
      )
      .all(id);
  }

  /** Numbers of the groups of each member, by the member's id; the group of everybody left out. */
  groupNumbers(space: number): Map<number, number[]> {
    const rows = this.database
      .prepare<[number], { member: number; number: number }>(
        `SELECT member, ${numberOfGroup} AS number FROM team_group_members
         JOIN team_groups ON team_groups.id = member_group WHERE space = ? AND NOT holds_all`,
      )
      .all(space);
    const numbers = new Map<number, number[]>();
    for (const { member, number } of rows) {
      numbers.set(member, [...(numbers.get(member) ?? []), number]);
    }
    return numbers;
  }

  private markOf(space: number, uin: number): string | undefined {
    const member = this.member(space, uin);
    return member && watermarkText(member.name, uin);
  }
}
