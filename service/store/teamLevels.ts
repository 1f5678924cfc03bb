import type { Database } from './database';
import type { DriveFile } from './files';
import type { Folder, FolderSight } from './folders';
import type { Space } from './spaces';
import { asItIs, below, Closed, nearest, seers } from './levelQueries';
import { TeamLevel, type TeamGroup, type TeamMember, type Teams } from './teams';

interface Held {
  member: number | null;
  member_group: number | null;
  level: number;
}

/** The id of a member, or of a group. */
type Holder = { member: number } | { group: number };

export type LevelHolder = { level: number } & (
  { group: TeamGroup; member?: undefined } | { member: TeamMember; group?: undefined }
);

/**
 * Who may do what in the folders of a team. Creator and managers have their level everywhere. All
 * others have the best one that they or their groups hold on the folder, or on the next one above it; but
 * what was set for themselves holds before what their groups have there and further up. Who owns a folder
 * owns all below, up to where another one does, and may still edit that.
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

  /**
   * Which folders the person finds in this one: none of which they may not know. A folder on which
   * they have a level although all between is hidden from them stands here.
   */
  sightIn(uin: number, folder: Folder): FolderSight | undefined {
    const member = this.teams.member(folder.space, uin);
    if (!member || member.level <= TeamLevel.manager) return undefined;
    const isTop = this.teams.ofSpace(folder.space)!.top_folder === folder.id;
    const differing = this.database
      .prepare<[number, number], number>(
        `SELECT id FROM folders WHERE parent = ?
         AND (? OR EXISTS (SELECT 1 FROM team_levels WHERE folder = folders.id))`,
      )
      .pluck()
      .all(folder.id, Number(isTop));
    const held = this.heldOn(member, differing);
    const hidden = differing.filter((id) => !held.has(id));
    if (hidden.length === 0) return undefined;
    const isRaised = (id: number) => this.standsIn(member, id) === folder.id;
    return { hidden, raised: this.givenTo(member).filter(isRaised) };
  }

  /** The folders of the space where a person's sight of it ends, and those where it begins again. */
  sightOf(uin: number, { id: space, top_folder }: Space): { hidden: number[]; shown: number[] } {
    const member = this.teams.member(space, uin);
    if (!member || member.level <= TeamLevel.manager) return { hidden: [], shown: [] };
    // A folder that is being deleted or taken to another space has left those that hid it, and what lies in it
    // still counts as there.
    const differing = this.database
      .prepare<object, number>(
        `SELECT folder FROM team_levels JOIN folders ON id = folder WHERE space = @space
         UNION SELECT id FROM folders WHERE parent = @top_folder
         UNION SELECT folder FROM unsettled`,
      )
      .pluck()
      .all({ space, top_folder });
    const held = this.heldOn(member, differing);
    return { hidden: differing.filter((id) => !held.has(id)), shown: [...held.keys()] };
  }

  /** Whether the person has this level, or more, on all folders below this one as well. */
  hasAllBelow(uin: number, folder: Folder, level: number): boolean {
    const member = this.teams.member(folder.space, uin);
    if (!member || member.level <= TeamLevel.manager) return Boolean(member);
    const differing = this.database
      .prepare<{ folder: number }, number>(
        `${below} SELECT DISTINCT folder FROM team_levels
         WHERE folder IN below AND level != ${TeamLevel.edit}`,
      )
      .pluck()
      .all({ folder: folder.id });
    const held = this.heldOn(member, differing);
    return differing.every((id) => (held.get(id) ?? Infinity) <= level);
  }

  /** Whether anybody's level on the folder may be another one than on the folder above it. */
  differsFromAbove({ id, parent, space }: Folder): boolean {
    return (
      this.teams.ofSpace(space)?.top_folder === parent ||
      Boolean(this.database.prepare('SELECT 1 FROM team_levels WHERE folder = ? LIMIT 1').get(id))
    );
  }

  /**
   * The groups and members to whom a level on the folder was given, there or above it, and the team's
   * managers: groups first, and of each kind those who may do most.
   */
  holders(folder: Folder): LevelHolder[] {
    const held = this.database
      .prepare<object, Held>(
        `${nearest} SELECT member, member_group, level FROM held ORDER BY level`,
      )
      .all({ folder: folder.id, ...asItIs });
    const groups = new Map(this.teams.groups(folder.space).map((group) => [group.id, group]));
    const members = new Map(this.teams.members(folder.space).map((member) => [member.id, member]));
    const isOwner = ({ member, level }: Held) => member !== null && level === TeamLevel.owner;
    const owner = held.find(isOwner)?.member;
    const managers = [...members.values()]
      .filter(({ id, level }) => level <= TeamLevel.manager && id !== owner)
      .map((member) => ({ member, level: member.level }));
    const others = held.flatMap(({ member: id, level }) => {
      const member = members.get(id ?? 0);
      return member && (id === owner || member.level > TeamLevel.manager) ? { member, level } : [];
    });
    return [
      ...held.flatMap(({ member_group: id, level }) => {
        const group = groups.get(id ?? 0);
        return group ? { group, level } : [];
      }),
      ...others.filter(({ level }) => level === TeamLevel.owner),
      ...managers,
      ...others.filter(({ level }) => level !== TeamLevel.owner),
    ];
  }

  countMembers(folder: Folder): number {
    const { id, space } = folder;
    if (this.teams.ofSpace(space)!.top_folder === id) return this.teams.count(space);
    return this.database
      .prepare(`${nearest} SELECT count(*) FROM (${seers})`)
      .pluck()
      .get({ folder: id, space, ...asItIs }) as number;
  }

  /**
   * Gives a member or a group a level on the folder, or closes it to them. A new owner takes the place of
   * the one before.
   */
  set({ id: folder }: Pick<Folder, 'id'>, holder: Holder, level: number): void {
    const { member, group } = { member: null, group: null, ...holder };
    this.database
      .prepare(
        'INSERT OR REPLACE INTO team_levels (folder, member, member_group, level) VALUES (?, ?, ?, ?)',
      )
      .run(folder, member, group, level);
  }

  /** Members who were taken off the folder come in again with their group, which is new there. */
  letIn({ id: folder }: Folder, { id: group }: TeamGroup): void {
    this.database
      .prepare(
        `UPDATE team_levels SET level = ${Closed.fromAbove}
         WHERE folder = ? AND level = ${Closed.takenOff}
           AND member IN (SELECT member FROM team_group_members WHERE member_group = ?)`,
      )
      .run(folder, group);
  }

  /** Folders below this one where something was set for a member or a group who doesn't own them. */
  setBelow(folder: Folder, holder: Holder): number[] {
    const { member, group } = { member: null, group: null, ...holder };
    return this.database
      .prepare<object, number>(
        `${below} SELECT folder FROM team_levels WHERE level != ${TeamLevel.owner}
           AND (member = @member OR member_group = @group) AND folder IN below`,
      )
      .pluck()
      .all({ folder: folder.id, member, group });
  }

  /** Drops what was set there. */
  dropIn(folders: number[], holder: Holder): void {
    const { member, group } = { member: null, group: null, ...holder };
    this.database
      .prepare(
        `DELETE FROM team_levels WHERE folder IN (SELECT value FROM json_each(?))
           AND (member = ? OR member_group = ?)`,
      )
      .run(JSON.stringify(folders), member, group);
  }

  /** The owner that the folder itself has, not one above it. */
  ownerAt(folder: Folder): number | undefined {
    return this.database
      .prepare<[number], number>(
        `SELECT member FROM team_levels WHERE folder = ? AND level = ${TeamLevel.owner}`,
      )
      .pluck()
      .get(folder.id);
  }

  /** The ids of all who own the folder or one above it. */
  ownersAround({ id }: Folder): number[] {
    return this.database
      .prepare<object, number>(
        `${nearest} SELECT DISTINCT member FROM given WHERE level = ${TeamLevel.owner}`,
      )
      .pluck()
      .all({ folder: id, ...asItIs });
  }

  /** The folder in which the file lies, or lay when it was deleted. */
  placeOf({ folder, recycled }: DriveFile): number | undefined {
    if (folder !== null) return folder;
    return this.database
      .prepare<[number | null], number>(
        `SELECT folders.id FROM recycle_bin JOIN folders ON key = old_folder_key
         WHERE recycle_bin.id = ?`,
      )
      .pluck()
      .get(recycled);
  }

  /** Folders, not deleted, on which a level was given to the member or to one of their groups. */
  private givenTo({ id, space }: TeamMember): number[] {
    return this.database
      .prepare<{ id: number; space: number }, number>(
        `SELECT DISTINCT folder FROM team_levels JOIN folders ON folders.id = folder
         WHERE space = @space AND recycled IS NULL AND level > 0 AND (member = @id
           OR member_group IN (SELECT member_group FROM team_group_members WHERE member = @id))`,
      )
      .pluck()
      .all({ id, space });
  }

  /** The folder in which one whose parent is hidden from the member stands for them. */
  private standsIn(member: TeamMember, id: number): number | undefined {
    const { top_folder } = this.teams.ofSpace(member.space)!;
    const parentOf = this.database
      .prepare<[number], number | null>('SELECT parent FROM folders WHERE id = ?')
      .pluck();
    const isSeen = (folder: number) =>
      folder === top_folder || this.held(member, folder) !== undefined;
    let above = parentOf.get(id);
    if (!above || isSeen(above) || !isSeen(id)) return undefined;
    while (above && !isSeen(above)) above = parentOf.get(above);
    return above ?? undefined;
  }

  private held(member: TeamMember, folder: number): number | undefined {
    return this.heldOn(member, [folder]).get(folder);
  }

  /** The member's level on each of the folders on which they have one. */
  private heldOn({ id: member }: TeamMember, folders: number[]): Map<number, number> {
    const rows = this.database
      .prepare<object, [number, number]>(
        `${nearest} SELECT start, min(level) FROM reached WHERE member = @member GROUP BY start`,
      )
      .raw()
      .all({ member, folder: JSON.stringify(folders), ...asItIs });
    return new Map(rows);
  }
}
