import type { Database } from './database';
import type { Folder } from './folders';
import type { Spaces } from './spaces';

/** A space in which its members work together. Its top folder gives it its key and name. */
export interface Group {
  space: number;
  owner: number;
  top_folder: number;
  description: string;
  type: number;
  /** What happened last, and when. */
  news: string;
  news_time: number;
}

export interface Member {
  uin: number;
  nickname: string;
  /** 1: something has happened since the member last looked. */
  has_news: number;
}

export const GROUP_SPACE = 'group';

const selectGroup = `SELECT shared_groups.*, owner, top_folder FROM shared_groups
  JOIN spaces ON spaces.id = shared_groups.space`;

export class Groups {
  constructor(
    private readonly database: Database,
    private readonly spaces: Spaces,
    private readonly now: () => number,
  ) {}

  /** Its owner is its first member. */
  add(owner: number, name: string, description = '', type = 0): Group {
    const { id } = this.spaces.add(GROUP_SPACE, owner, name);
    this.database
      .prepare('INSERT INTO shared_groups (space, description, type) VALUES (?, ?, ?)')
      .run(id, description, type);
    this.join(id, owner);
    this.tell(id, owner, '创建了共享组');
    return this.ofSpace(id)!;
  }

  ofSpace(space: number): Group | undefined {
    return this.database.prepare<[number], Group>(`${selectGroup} WHERE space = ?`).get(space);
  }

  /** The latest news first. */
  ofMember(uin: number): Group[] {
    return this.database
      .prepare<[number], Group>(
        `${selectGroup} JOIN group_members USING (space) WHERE uin = ?
         ORDER BY news_time DESC, space DESC`,
      )
      .all(uin);
  }

  describe(space: number, description: string): void {
    this.database
      .prepare('UPDATE shared_groups SET description = ? WHERE space = ?')
      .run(description, space);
  }

  /** In the order in which they came. */
  members(space: number): Member[] {
    return this.database
      .prepare<[number], Member>(
        `SELECT uin, nickname, has_news FROM group_members JOIN accounts USING (uin)
         WHERE space = ? ORDER BY group_members.id`,
      )
      .all(space);
  }

  isMember(space: number, uin: number): boolean {
    return Boolean(
      this.database
        .prepare('SELECT 1 FROM group_members WHERE space = ? AND uin = ?')
        .get(space, uin),
    );
  }

  join(space: number, uin: number): void {
    this.database.prepare('INSERT INTO group_members (space, uin) VALUES (?, ?)').run(space, uin);
  }

  leave(space: number, uin: number): void {
    this.database.prepare('DELETE FROM group_members WHERE space = ? AND uin = ?').run(space, uin);
  }

  /** Notes what somebody has done, as news for all the others. */
  tell(space: number, uin: number, deed: string): void {
    this.database
      .prepare(
        `UPDATE shared_groups SET news_time = ?,
           news = (SELECT nickname FROM accounts WHERE uin = ?) || ? WHERE space = ?`,
      )
      .run(this.now(), uin, deed, space);
    this.database
      .prepare(
        'UPDATE group_members SET has_news = 1 WHERE space = ? AND uin != ? AND NOT has_news',
      )
      .run(space, uin);
  }

  markSeen(space: number, uin: number): void {
    this.database
      .prepare('UPDATE group_members SET has_news = 0 WHERE space = ? AND uin = ? AND has_news')
      .run(space, uin);
  }

  /** Whether all that lies in the folder, at every depth, came from this member. */
  holdsOnlyItemsOf(folder: Folder, uin: number): boolean {
    return !this.database
      .prepare(
        `WITH RECURSIVE tree (id, creator) AS (
           VALUES (@id, @uin) UNION ALL
           SELECT folders.id, folders.creator FROM folders JOIN tree ON folders.parent = tree.id)
         SELECT 1 FROM tree WHERE creator IS NOT @uin
           OR EXISTS (SELECT 1 FROM files WHERE folder = tree.id AND files.creator != @uin) LIMIT 1`,
      )
      .get({ id: folder.id, uin });
  }

  /** All members lose it at once. Its space stays until its content has been cleared. */
  remove(space: number): void {
    this.database.prepare('DELETE FROM shared_groups WHERE space = ?').run(space);
  }

  removeClearedSpaces(): void {
    this.database
      .prepare(
        `DELETE FROM spaces WHERE kind = '${GROUP_SPACE}'
           AND NOT EXISTS (SELECT 1 FROM folders WHERE space = spaces.id)
           AND NOT EXISTS (SELECT 1 FROM recycle_bin WHERE space = spaces.id)`,
      )
      .run();
  }
}
