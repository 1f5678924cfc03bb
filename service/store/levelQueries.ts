/** What a member may do, as the commands say it: the smaller, the more. */
export const TeamLevel = {
  creator: 10,
  manager: 20,
  owner: 30,
  edit: 40,
  upload: 50,
  read: 60,
} as const;

/** Levels that close a folder. */
export const Closed = {
  /** To what is given further up. Moves and copies write it, and groups on the folder itself let in. */
  fromAbove: 0,
  /** Somebody took them off: to what their groups have on the folder itself as well. */
  takenOff: -1,
} as const;

/** A question may be asked as if the folder `moved` lay in the `target`. */
export interface Passage {
  moved: number | null;
  target: number | null;
}

export const asItIs: Passage = { moved: null, target: null };

/**
 * Who has what on the folder `@folder`, or on each of a list of them: `held` by the groups and members to
 * whom it was given, there or further up, and `reached` by each member through these. Whoever owns a folder
 * may edit all in it, whatever was set there. What is deleted still belongs to where it lay. Who has left the
 * team holds nothing, whatever waits for them.
 */
export const nearest = `WITH RECURSIVE above (start, id, parent, recycled, distance) AS (
    SELECT id, id, iif(id = @moved, @target, parent), recycled, 0 FROM folders
    WHERE id IN (SELECT value FROM json_each(@folder))
    UNION ALL
    SELECT start, up.id, iif(up.id = @moved, @target, up.parent), up.recycled, distance + 1
    FROM above JOIN folders AS up ON up.id = coalesce(above.parent, (
        SELECT old.id FROM recycle_bin JOIN folders AS old ON old.key = old_folder_key
        WHERE recycle_bin.id = above.recycled))
  ),
  given AS (
    SELECT start, distance, member, member_group, level
    FROM above CROSS JOIN team_levels ON folder = above.id
  ),
  nearest AS (
    SELECT start, member, member_group, min(distance) AS distance,
      iif(total(level = ${TeamLevel.owner}) > 0, ${TeamLevel.edit}, level) AS level
    FROM given GROUP BY start, member, member_group
  ),
  owner AS (
    SELECT start, member, min(distance) AS distance FROM given
    WHERE level = ${TeamLevel.owner} GROUP BY start
  ),
  held AS (
    SELECT start, member, NULL AS member_group, distance, ${TeamLevel.owner} AS level FROM owner
    UNION ALL
    SELECT start, nearest.member, member_group, nearest.distance, level
    FROM nearest LEFT JOIN owner USING (start)
    WHERE level > 0 AND coalesce(nearest.member, 0) >= 0
      AND coalesce(nearest.member, 0) IS NOT owner.member
  ),
  reached AS (
    SELECT start, member, level FROM held WHERE member IS NOT NULL
    UNION ALL
    SELECT start, members.member, level FROM held
    JOIN team_group_members AS members USING (member_group)
    WHERE NOT EXISTS (SELECT 1 FROM nearest AS own WHERE own.start = held.start
      AND own.member = members.member
      AND own.distance < held.distance + (own.level != ${Closed.fromAbove}))
  )`;

/** Who has a level on the folder; the managers have one on each. */
export const seers = `SELECT * FROM team_members WHERE space = @space
  AND (level <= ${TeamLevel.manager} OR id IN (SELECT member FROM reached))`;

/** All folders below the folder `@folder`. */
export const below = `WITH RECURSIVE below (id) AS (
  SELECT id FROM folders WHERE parent = @folder
  UNION ALL SELECT folders.id FROM folders JOIN below ON folders.parent = below.id)`;
