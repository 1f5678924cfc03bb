import type { Database } from './database';
import { newKey } from './keys';

/** A tree of folders with an owner: a drive today, later also safeboxes, groups and teams. */
export interface Space {
  id: number;
  kind: string;
  owner: number;
  /** Key of the hidden parent of the top folder; no folder has it. */
  root_key: string;
  top_folder: number;
  used_space: number;
  /** Number of its folders and files, the recycle bin included. */
  items: number;
}

export class Spaces {
  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  byId(id: number): Space | undefined {
    return this.database.prepare<[number], Space>('SELECT * FROM spaces WHERE id = ?').get(id);
  }

  /** The account's drive, made empty with its top folder when there is none. */
  driveOf(uin: number): Space {
    const find = this.database.prepare<[number], Space>(
      "SELECT * FROM spaces WHERE owner = ? AND kind = 'drive'",
    );
    const found = find.get(uin);
    if (found) return found;
    const now = this.now();
    const space = this.database
      .prepare("INSERT INTO spaces (kind, owner, root_key) VALUES ('drive', ?, ?)")
      .run(uin, newKey()).lastInsertRowid;
    const top = this.database
      .prepare(
        `INSERT INTO folders (key, space, parent, name, name_order, created, modified)
         VALUES (?, ?, NULL, '全部', '', ?, ?)`,
      )
      .run(newKey(), space, now, now).lastInsertRowid;
    this.database.prepare('UPDATE spaces SET top_folder = ? WHERE id = ?').run(top, space);
    return find.get(uin)!;
  }

  /** Bytes that count against the account's space, the recycle bin included. */
  usedBy(uin: number): number {
    return this.database
      .prepare<[number]>('SELECT coalesce(sum(used_space), 0) FROM spaces WHERE owner = ?')
      .pluck()
      .get(uin) as number;
  }

  countItems(id: number): { folders: number; files: number } {
    return this.database
      .prepare<[number, number], { folders: number; files: number }>(
        `SELECT (SELECT count(*) - 1 FROM folders WHERE space = ? AND recycled IS NULL) AS folders,
                (SELECT count(*) FROM files WHERE space = ? AND recycled IS NULL) AS files`,
      )
      .get(id, id)!;
  }
}
