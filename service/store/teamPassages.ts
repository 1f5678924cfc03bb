import type { Database } from './database';
import type { DriveFile } from './files';
import type { Folder } from './folders';
import { asItIs, below, Closed, nearest, seers, type Passage } from './levelQueries';
import type { TeamLevels } from './teamLevels';
import { TeamLevel, type TeamMember } from './teams';

/** What becomes of levels when folders of a team move or are copied: nobody loses or finds anything by that. */
export class TeamPassages {
  constructor(
    private readonly database: Database,
    private readonly levels: TeamLevels,
  ) {}

  /** Whose sight of the folder would begin or end if this person put it into the target. */
  sightChange(
    uin: number,
    folder: Folder,
    target: Folder,
  ): { gaining: TeamMember[]; losing: TeamMember[] } {
    const now = this.seersOf(folder, asItIs);
    const owner = this.lastingOwner(uin, folder, target);
    const then = this.seersOf(folder, { moved: folder.id, target: target.id });
    if (owner) then.push(owner);
    const without = (some: TeamMember[], others: TeamMember[]) => {
      const ids = new Set(others.map(({ id }) => id));
      return some.filter(({ id }) => !ids.has(id));
    };
    return { gaining: without(then, now), losing: without(now, then) };
  }

  /**
   * The owner who is to keep an item that this person puts into the target, where it would get another:
   * who may only edit it can't take it from them, and a folder brings its owner along to the top.
   */
  lastingOwner(uin: number, item: Folder | DriveFile, target: Folder): TeamMember | undefined {
    const isFile = 'sha' in item;
    const comesToTop = !isFile && target.parent === null;
    if (!comesToTop && this.levels.of(uin, item)! <= TeamLevel.owner) return undefined;
    const owner = this.ownerOf(isFile ? this.levels.placeOf(item) : item.id);
    return owner?.id === this.ownerOf(target.id)?.id ? undefined : owner;
  }

  /** Whether somebody was taken off this very folder. */
  shutsOut({ id }: Folder): boolean {
    const query = 'SELECT 1 FROM team_levels WHERE folder = ? AND level <= 0';
    return Boolean(this.database.prepare(query).get(id));
  }

  /** Whoever can't see the original sees nothing of its copy, and all others have what its place gives them. */
  shutLike(copy: Folder, original: Folder): void {
    if (copy.space !== original.space) return;
    const readers = this.reaching(original.id);
    const placed = this.reaching(copy.id);
    this.database
      .prepare(
        `${nearest} INSERT INTO team_levels (folder, member, member_group, level)
         SELECT @copy, member, member_group, ${Closed.fromAbove} FROM nearest WHERE level <= 0`,
      )
      .run({ folder: original.id, ...asItIs, copy: copy.id });
    const left = this.reaching(copy.id);
    for (const [member, level] of placed) {
      if (!readers.has(member)) this.shut(copy.id, member);
      else if (!left.has(member)) this.levels.set(copy, { member }, level);
    }
  }

  /** Folders that are closed to somebody, below one that is about to move, open to nobody by that. */
  keepShutBelow(moved: Folder, target: Folder): void {
    const shut = this.database
      .prepare<object, number>(
        `${below} SELECT DISTINCT folder FROM team_levels WHERE level <= 0 AND folder IN below`,
      )
      .pluck()
      .all({ folder: moved.id });
    for (const id of shut) {
      const readers = this.reaching(id);
      const then = this.reaching(id, { moved: moved.id, target: target.id });
      for (const member of then.keys()) if (!readers.has(member)) this.shut(id, member);
    }
  }

  /** Whom somebody has taken off stays so. */
  private shut(folder: number, member: number): void {
    this.database
      .prepare(
        `INSERT OR IGNORE INTO team_levels (folder, member, level) VALUES (?, ?, ${Closed.fromAbove})`,
      )
      .run(folder, member);
  }

  private ownerOf(folder: number | undefined): TeamMember | undefined {
    return this.database
      .prepare<object, TeamMember>(
        `${nearest} SELECT team_members.* FROM held JOIN team_members ON id = member
         WHERE held.level = ${TeamLevel.owner}`,
      )
      .get({ folder, ...asItIs });
  }

  private seersOf({ id: folder, space }: Folder, passage: Passage): TeamMember[] {
    return this.database
      .prepare<object, TeamMember>(`${nearest} ${seers}`)
      .all({ folder, space, ...passage });
  }

  /** The ids of all who have a level on the folder without managing the team, with that level. */
  private reaching(folder: number, passage = asItIs): Map<number, number> {
    const rows = this.database
      .prepare<object, [number, number]>(
        `${nearest} SELECT member, min(level) FROM reached GROUP BY member`,
      )
      .raw()
      .all({ folder, ...passage });
    return new Map(rows);
  }
}
