import type { Database } from './database';
import type { DriveFile } from './files';
import type { Folder } from './folders';
import { TeamLevel, type TeamMember, type Teams } from './teams';

/** The folder `@folder` and all above it. What is deleted still belongs to where it lay. */
const nearest = `WITH RECURSIVE above (id, parent, recycled, distance) AS (
    SELECT id, parent, recycled, 0 FROM folders WHERE id = @folder
    UNION ALL
    SELECT up.id, up.parent, up.recycled, distance + 1 FROM above JOIN folders AS up
      ON up.id = coalesce(above.parent, (
        SELECT old.id FROM recycle_bin JOIN folders AS old ON old.key = old_folder_key
        WHERE recycle_bin.id = above.recycled))
  ),
  nearest AS (
    SELECT member, member_group, level, min(distance) AS distance
    FROM team_levels JOIN above ON folder = above.id GROUP BY member, member_group
  ),
  held AS (
    SELECT member, member_group, CASE
      WHEN level = ${TeamLevel.owner} AND distance > (
        SELECT min(distance) FROM nearest WHERE level = ${TeamLevel.owner}) THEN ${TeamLevel.edit}
      ELSE level END AS level
    FROM nearest WHERE level > 0
  )`;

/**
 * Who may do what in the folders of a team. Creator and managers have their level everywhere. All
 * others have the best one that they or their groups hold on the folder, or on the next one above
 * it. A folder that was handed over has a new owner, and leaves the owner above it the right to edit.
 */
export class TeamLevels {
  constructor(
    private readonly database: Database,
    private readonly teams: Teams,
  ) {}

  /**
   * A person's level on an item of a team: none where they may not even know of it. All members read
   * the top folder, and what lies directly in it.
   */
  of(uin: number, item: Folder | DriveFile): number | undefined {
    const member = this.teams.member(item.space, uin);
    if (!member || member.level <= TeamLevel.manager) return member?.level;
    const folder = 'sha' in item ? this.placeOf(item) : item.id;
    if (folder === undefined) return undefined;
    return this.teams.ofSpace(item.space)!.top_folder === folder
      ? TeamLevel.read
      : this.held(member, folder);
  }

  /** Ids of the folders directly in this one of which the person may not know. */
  hiddenIn(uin: number, folder: Folder): number[] {
    const member = this.teams.member(folder.space, uin);
    if (!member || member.level <= TeamLevel.manager) return [];
    const isTop = this.teams.ofSpace(folder.space)!.top_folder === folder.id;
    const differing = this.database
      .prepare<[number, number], number>(
        `SELECT id FROM folders WHERE parent = ?
         AND (? OR EXISTS (SELECT 1 FROM team_levels WHERE folder = folders.id))`,
      )
      .pluck()
      .all(folder.id, Number(isTop));
    return differing.filter((id) => this.held(member, id) === undefined);
  }

  /** Whether anybody's level on the folder may be another one than on the folder above it. */
  differsFromAbove({ id, parent, space }: Folder): boolean {
    return (
      this.teams.ofSpace(space)?.top_folder === parent ||
      Boolean(this.database.prepare('SELECT 1 FROM team_levels WHERE folder = ? LIMIT 1').get(id))
    );
  }

  countMembers(folder: Folder): number {
    return this.database
      .prepare(
        `${nearest} SELECT count(*) FROM team_members AS one WHERE space = @space
           AND (one.level <= ${TeamLevel.manager}
             OR @folder = (SELECT top_folder FROM spaces WHERE id = @space)
             OR id IN (SELECT member FROM held)
             OR id IN (SELECT members.member FROM team_group_members AS members
               JOIN held ON held.member_group = members.member_group))`,
      )
      .pluck()
      .get({ folder: folder.id, space: folder.space }) as number;
  }

  /** Gives a member or a group a level on the folder. A new owner takes the place of the one before. */
  set(folder: Folder, holder: { member: number } | { group: number }, level: number): void {
    const { member, group } = { member: null, group: null, ...holder };
    this.database
      .prepare(
        'INSERT OR REPLACE INTO team_levels (folder, member, member_group, level) VALUES (?, ?, ?, ?)',
      )
      .run(folder.id, member, group, level);
  }

  private held(member: TeamMember, folder: number): number | undefined {
    const level = this.database
      .prepare<{ member: number; folder: number }, number | null>(
        `${nearest} SELECT min(level) FROM held WHERE member = @member OR member_group IN (
           SELECT member_group FROM team_group_members WHERE member = @member)`,
      )
      .pluck()
      .get({ member: member.id, folder });
    return level ?? undefined;
  }

  private placeOf({ folder, recycled }: DriveFile): number | undefined {
    if (folder !== null) return folder;
    return this.database
      .prepare<[number | null], number>(
        `SELECT folders.id FROM recycle_bin JOIN folders ON key = old_folder_key
         WHERE recycle_bin.id = ?`,
      )
      .pluck()
      .get(recycled);
  }
}
