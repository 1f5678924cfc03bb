import type { Database } from './database';
import { newKey } from './keys';
import { NoteBytes } from './noteBytes';

/** A tree of folders with an owner: a drive, a safebox, a group or a team. Its kind has a `SpaceRule`. */
export interface Space {
  id: number;
  kind: string;
  owner: number;
  /** Key of the hidden parent of the top folder; no folder has it. */
  root_key: string;
  top_folder: number;
  /** Bytes, the recycle bin included, without what was cleared and only waits to be freed. */
  used_space: number;
  /** None: its files count against its owner's quota. */
  total_space: number | null;
  /** Number of its folders and files, counted in the same way. */
  items: number;
  /** Those outside the recycle bin, without the top folder. */
  folders: number;
  files: number;
}

export class Spaces {
  private readonly noteBytes: NoteBytes;

  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {
    this.noteBytes = new NoteBytes(database);
  }

  byId(id: number): Space | undefined {
    return this.database.prepare<[number], Space>('SELECT * FROM spaces WHERE id = ?').get(id);
  }

  /** The account's drive, made empty with its top folder when there is none. */
  driveOf(uin: number): Space {
    const found = this.database
      .prepare<[number], Space>("SELECT * FROM spaces WHERE owner = ? AND kind = 'drive'")
      .get(uin);
    return found ?? this.database.transaction(() => this.add('drive', uin, '全部'))();
  }

  /** Makes an empty space whose top folder has the name. */
  add(kind: string, owner: number, name: string, totalSpace: number | null = null): Space {
    const now = this.now();
    const space = this.database
      .prepare('INSERT INTO spaces (kind, owner, root_key, total_space) VALUES (?, ?, ?, ?)')
      .run(kind, owner, newKey(), totalSpace).lastInsertRowid;
    const top = this.database
      .prepare(
        `INSERT INTO folders (key, space, parent, name, name_order, created, modified)
         VALUES (?, ?, NULL, ?, '', ?, ?)`,
      )
      .run(newKey(), space, name, now, now).lastInsertRowid;
    this.database.prepare('UPDATE spaces SET top_folder = ? WHERE id = ?').run(top, space);
    return this.byId(Number(space))!;
  }

  /** Bytes that still fit into the space, when all uploads that are under way have come. */
  freeBytes(id: number): number {
    const { owner, total_space: ownTotal } = this.byId(id)!;
    const bytes = this.database
      .prepare(
        `WITH target AS (SELECT * FROM spaces WHERE id = @id),
           charged AS (SELECT spaces.id, spaces.used_space FROM target JOIN spaces USING (owner)
             WHERE spaces.id = @id OR coalesce(spaces.total_space, target.total_space) IS NULL)
         SELECT coalesce(target.total_space, accounts.total_space)
           - (SELECT total(used_space) FROM charged)
           - (SELECT total(size) FROM uploads CROSS JOIN folders ON folders.id = uploads.folder
              WHERE folders.space IN (SELECT id FROM charged) AND expires > @now
                AND uploads.name != '')
         FROM target JOIN accounts ON uin = owner`,
      )
      .pluck()
      .get({ id, now: this.now() }) as number;
    return ownTotal === null ? bytes - this.noteBytes.of(owner) - this.heldBytes(owner) : bytes;
  }

  /** Room for pictures of notes that are on their way, or wait there for the text that names them. */
  heldBytes(uin: number): number {
    return this.database
      .prepare('SELECT total(size) FROM note_pictures WHERE uin = ? AND held_until > ?')
      .pluck()
      .get(uin, this.now()) as number;
  }

  /** Whether the files of both spaces count against the same quota. */
  shareQuota(first: number, second: number): boolean {
    const [one, other] = [this.byId(first)!, this.byId(second)!];
    return one.owner === other.owner && one.total_space === null && other.total_space === null;
  }

  /** Bytes of files and notes that count against the account's space, the recycle bins included. */
  usedBy(uin: number): number {
    const bytes = this.database
      .prepare<[number]>(
        `SELECT coalesce(sum(used_space), 0) FROM spaces WHERE owner = ? AND total_space IS NULL`,
      )
      .pluck()
      .get(uin) as number;
    return bytes + this.noteBytes.of(uin);
  }
}
