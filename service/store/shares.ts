import type { Database } from './database';
import { selectFile, type DriveFile } from './files';
import type { Folder } from './folders';
import { newKey } from './keys';

export interface Share {
  id: number;
  /** `share_key` of the commands. */
  key: string;
  maker: number;
  /** In whose list it stands. */
  space: number;
  name: string;
  /** A `document` may be edited; the item of an `invitation` is a shared group, which it doesn't open. */
  kind: 'items' | 'document' | 'invitation';
  created: number;
  /** Its maker can look it up, so it is enciphered and not hashed. */
  sealed_password: string | null;
  /** Counts up with every new password. */
  password_version: number;
  visits: number;
  downloads: number;
  saves: number;
  /** What those who have the link may do, as `linkAllows` reads it. */
  auth_level: number;
  /** So many people are let in; 0: all. */
  visit_limit: number;
  /** When it ends, Unix seconds; 0: never. */
  expires: number;
}

export type NewShare = Pick<Share, 'maker' | 'space' | 'name' | 'kind' | 'auth_level'>;
export type ShareLimits = Pick<Share, 'auth_level' | 'visit_limit' | 'expires'>;
export type ShareUse = 'visits' | 'downloads' | 'uploads';

/** So many are listed of each use. */
const MOST_VISITORS = 10_000;
const USES_BETWEEN_TIDYING = 1000;

/** Somebody who used a link, by the name that they had or gave. */
export interface Visitor {
  name: string;
  time: number;
}

/** Somebody with an account who was let into a link. */
export interface Guest {
  admitted: number;
  password_version: number;
  /** Key of their copy of the link's first file. */
  copy: string | null;
}

const sharedFolders = `share_items JOIN folders ON folders.id = share_items.folder
  WHERE share = ? AND recycled IS NULL`;
const sharedFiles = `share_items ON files.id = share_items.file WHERE share = ? AND recycled IS NULL`;

/** Share links. Their items are those that they were made of, less what is deleted. */
export class Shares {
  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  add(share: NewShare): Share {
    return this.database
      .prepare<object, Share>(
        `INSERT INTO shares (key, maker, space, name, kind, created, auth_level)
         VALUES (@key, @maker, @space, @name, @kind, @created, @auth_level) RETURNING *`,
      )
      .get({ ...share, key: newKey(), created: this.now() })!;
  }

  addItem(
    share: number,
    { folder, file, note }: Partial<Record<'folder' | 'file' | 'note', number>>,
  ): void {
    this.database
      .prepare('INSERT OR IGNORE INTO share_items (share, folder, file, note) VALUES (?, ?, ?, ?)')
      .run(share, folder ?? null, file ?? null, note ?? null);
  }

  remove(id: number): void {
    this.database.prepare('DELETE FROM shares WHERE id = ?').run(id);
  }

  byKey(key: string): Share | undefined {
    return this.database.prepare<[string], Share>('SELECT * FROM shares WHERE key = ?').get(key);
  }

  byId(id: number): Share | undefined {
    return this.database.prepare<[number], Share>('SELECT * FROM shares WHERE id = ?').get(id);
  }

  /** This maker's link that still lets others edit the file. It ends with the maker's own right. */
  editing(file: number, maker: number): Share | undefined {
    return this.database
      .prepare<[number, number, number], Share>(
        `SELECT shares.* FROM share_items JOIN shares ON shares.id = share
         WHERE file = ? AND kind = 'document' AND maker = ?
           AND (expires = 0 OR expires * 1000 > ?) AND (visit_limit = 0 OR visits < visit_limit)`,
      )
      .get(file, maker, this.now());
  }

  /** Newest first; with a maker only theirs. */
  list(space: number, maker: number | null, start: number, count: number): Share[] {
    return this.database
      .prepare<unknown[], Share>(
        `SELECT * FROM shares WHERE space = ? AND maker = coalesce(?, maker)
         ORDER BY id DESC LIMIT ? OFFSET ?`,
      )
      .all(space, maker, count, start);
  }

  count(space: number, maker: number | null): { all: number; secret: number; ended: number } {
    return this.database
      .prepare<unknown[], { all: number; secret: number; ended: number }>(
        `SELECT count(*) AS "all", count(sealed_password) AS secret,
           count(*) FILTER (WHERE expires BETWEEN 1 AND ?) AS ended
         FROM shares WHERE space = ? AND maker = coalesce(?, maker)`,
      )
      .get(Math.floor(this.now() / 1000), space, maker)!;
  }

  /** In the order in which they were shared. */
  folders(share: number, start = 0, count = -1): Folder[] {
    return this.database
      .prepare<[number, number, number], Folder>(
        `SELECT folders.* FROM ${sharedFolders} ORDER BY share_items.id LIMIT ? OFFSET ?`,
      )
      .all(share, count, start);
  }

  files(share: number, start = 0, count = -1): DriveFile[] {
    return this.database
      .prepare<[number, number, number], DriveFile>(
        `${selectFile} JOIN ${sharedFiles} ORDER BY share_items.id LIMIT ? OFFSET ?`,
      )
      .all(share, count, start);
  }

  countItems(share: number): { folders: number; files: number } {
    return this.database
      .prepare<[number, number], { folders: number; files: number }>(
        `SELECT (SELECT count(*) FROM ${sharedFolders}) AS folders,
           (SELECT count(*) FROM files JOIN ${sharedFiles}) AS files`,
      )
      .get(share, share)!;
  }

  holds(share: number, kind: 'folder' | 'file', id: number): boolean {
    const query = `SELECT 1 FROM share_items WHERE ${kind} = ? AND share = ?`;
    return Boolean(this.database.prepare(query).get(id, share));
  }

  setPassword(id: number, sealed: string | null): void {
    this.database
      .prepare(
        'UPDATE shares SET sealed_password = ?, password_version = password_version + 1 WHERE id = ?',
      )
      .run(sealed, id);
  }

  setLimits(id: number, limits: ShareLimits): void {
    this.database
      .prepare(
        `UPDATE shares SET auth_level = @auth_level, visit_limit = @visit_limit, expires = @expires
         WHERE id = @id`,
      )
      .run({ ...limits, id });
  }

  /** From time to time it forgets who came long ago: a stranger can come without end. */
  countUse(id: number, use: 'visits' | 'downloads' | 'saves'): void {
    const uses = this.database
      .prepare(
        `UPDATE shares SET ${use} = ${use} + 1 WHERE id = ? RETURNING visits + downloads + saves`,
      )
      .pluck()
      .get(id) as number;
    if (uses % USES_BETWEEN_TIDYING === 0) this.forgetOldVisitors(id);
  }

  noteVisitor(share: number, use: ShareUse, name: string): void {
    this.database
      .prepare('INSERT INTO share_visitors (share, use, name, time) VALUES (?, ?, ?, ?)')
      .run(share, use, name, this.now());
  }

  /** Newest first. */
  visitors(share: number, use: ShareUse, start: number, count: number): Visitor[] {
    return this.database
      .prepare<unknown[], Visitor>(
        `SELECT name, time FROM share_visitors WHERE share = ? AND use = ?
         ORDER BY id DESC LIMIT ? OFFSET ?`,
      )
      .all(share, use, count, start);
  }

  guest(share: number, uin: number): Guest | undefined {
    return this.database
      .prepare<[number, number], Guest>('SELECT * FROM share_guests WHERE share = ? AND uin = ?')
      .get(share, uin);
  }

  admit({ id, password_version }: Share, uin: number): void {
    this.database
      .prepare(
        `INSERT INTO share_guests (share, uin, admitted, password_version)
         SELECT id, @uin, @now, @password_version FROM shares WHERE id = @id
         ON CONFLICT DO UPDATE SET admitted = @now, password_version = @password_version`,
      )
      .run({ id, uin, password_version, now: this.now() });
  }

  setCopy(share: number, uin: number, fileKey: string): void {
    this.database
      .prepare('UPDATE share_guests SET copy = ? WHERE share = ? AND uin = ?')
      .run(fileKey, share, uin);
  }

  private forgetOldVisitors(share: number): void {
    const those = 'share_visitors WHERE share = @share AND use = @use';
    for (const use of ['visits', 'downloads']) {
      this.database
        .prepare(
          `DELETE FROM ${those} AND id <=
             (SELECT id FROM ${those} ORDER BY id DESC LIMIT 1 OFFSET ${MOST_VISITORS})`,
        )
        .run({ share, use });
    }
  }
}
