import type { Database } from './database';
import { asItIs, Closed, nearest } from './levelQueries';
import { TeamLevel } from './teams';

/**
 * Folders that are in no link to a folder above them, but need their own: those that collect files for
 * their owner alone, and those of a team that are closed to somebody who sees the folder around them. Whoever
 * was taken off one may manage the team by now, or have left it: that opens it to no guest.
 */
export class ApartFolders {
  constructor(private readonly database: Database) {}

  among(folders: number[]): number[] {
    return this.find('id IN (SELECT value FROM json_each(@given))', JSON.stringify(folders));
  }

  /** Those that lie directly in the folder. */
  in(folder: number): number[] {
    return this.find('parent = @given', folder);
  }

  ofSpace(space: number): number[] {
    return this.find('space = @given', space);
  }

  private find(condition: string, given: number | string): number[] {
    const idsOf = (query: string, parameters: object) =>
      this.database.prepare<object, number>(query).pluck().all(parameters);
    const collecting = idsOf(
      `SELECT id FROM folders WHERE ${condition} AND id IN (SELECT folder FROM inboxes)`,
      { given },
    );
    // Nobody else loses a folder where they see the one around it.
    const shutting = this.database
      .prepare<object, { id: number; parent: number }>(
        `SELECT id, parent FROM folders WHERE ${condition}
           AND id IN (SELECT folder FROM team_levels WHERE level <= 0)`,
      )
      .all({ given });
    if (shutting.length === 0) return collecting;
    const closed = idsOf(
      `${nearest}, taken_off AS (
         SELECT folder, member FROM team_levels
         WHERE level = ${Closed.takenOff} AND folder IN (SELECT value FROM json_each(@shutting))
       )
       SELECT folders.id FROM folders JOIN reached ON start = folders.parent
         JOIN team_members ON team_members.id = member
       WHERE folders.id IN (SELECT value FROM json_each(@shutting))
         AND (team_members.level > ${TeamLevel.manager}
           OR (folders.id, member) IN (SELECT folder, member FROM taken_off))
         AND (folders.id, member) NOT IN (SELECT start, member FROM reached)
       UNION
       SELECT folder FROM taken_off JOIN folders ON folders.id = folder
         JOIN held ON start = folders.parent
         JOIN team_groups ON team_groups.id = held.member_group AND holds_all
       WHERE taken_off.member < 0 AND NOT EXISTS (SELECT 1 FROM nearest AS own
         WHERE own.start = held.start AND own.member = taken_off.member
           AND own.distance <= held.distance AND own.level <= 0)`,
      {
        folder: JSON.stringify(shutting.flatMap(({ id, parent }) => [id, parent])),
        shutting: JSON.stringify(shutting.map(({ id }) => id)),
        ...asItIs,
      },
    );
    return [...collecting, ...closed];
  }
}
