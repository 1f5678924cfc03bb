import { believedTime } from './believedTime';
import type { Database } from './database';
import type { DriveFile } from './files';
import type { Folder, Folders } from './folders';
import { freeFolderName, freeName } from './names';
import type { Files } from './files';
import type { Space } from './spaces';

export interface RecycleEntry {
  id: number;
  space: number;
  old_folder_key: string;
  /** JSON text: names of the folders from below the top folder down to the old place. */
  old_path: string;
  deleted: number;
  expires: number;
  /** Bytes of the entry's whole content. */
  size: number;
}

export type RecycledFolder = RecycleEntry & { key: string; name: string };
export type RecycledFile = RecycledFolder & { thumb_key: string | null };

const orders = {
  name: ['name_order, recycle_bin.id', 'name_order DESC, recycle_bin.id DESC'],
  time: ['deleted DESC, recycle_bin.id DESC', 'deleted, recycle_bin.id'],
} as const;

/** Deleted items of all spaces. A folder is one entry with everything that lay in it. */
export class RecycleBin {
  constructor(
    private readonly database: Database,
    private readonly folders: Folders,
    private readonly files: Files,
    private readonly now: () => number,
  ) {}

  putFolder(folder: Folder, keptFor: number): void {
    const size = this.folders.size(folder.id).bytes;
    const entry = this.addEntry(this.folders.byId(folder.parent!)!, size, keptFor);
    const tree = `WITH RECURSIVE tree (id) AS (
      VALUES (?) UNION ALL SELECT folders.id FROM folders JOIN tree ON folders.parent = tree.id)`;
    this.database
      .prepare(`${tree} UPDATE files SET recycled = ? WHERE folder IN (SELECT id FROM tree)`)
      .run(folder.id, entry);
    this.database
      .prepare(`${tree} UPDATE folders SET recycled = ? WHERE id IN (SELECT id FROM tree)`)
      .run(folder.id, entry);
    this.folders.place(folder.id, null, folder.name);
  }

  putFile(file: DriveFile, keptFor: number): void {
    const entry = this.addEntry(this.folders.byId(file.folder!)!, file.size, keptFor);
    this.database.prepare('UPDATE files SET recycled = ? WHERE id = ?').run(entry, file.id);
    this.files.place(file.id, null, file.name);
  }

  listFolders(
    space: number,
    order: 'name' | 'time',
    reverse: boolean,
    start: number,
    count: number,
  ): RecycledFolder[] {
    return this.database
      .prepare<[number, number, number], RecycledFolder>(
        `SELECT recycle_bin.*, folders.key, folders.name FROM recycle_bin
         JOIN folders ON folders.recycled = recycle_bin.id AND folders.parent IS NULL
         WHERE recycle_bin.space = ?
         ORDER BY ${orders[order][reverse ? 1 : 0]} LIMIT ? OFFSET ?`,
      )
      .all(space, count, start);
  }

  listFiles(
    space: number,
    order: 'name' | 'time',
    reverse: boolean,
    start: number,
    count: number,
  ): RecycledFile[] {
    return this.database
      .prepare<[number, number, number], RecycledFile>(
        `SELECT recycle_bin.*, files.key, files.name, files.thumb_key FROM recycle_bin
         JOIN files ON files.recycled = recycle_bin.id AND files.folder IS NULL
         WHERE recycle_bin.space = ?
         ORDER BY ${orders[order][reverse ? 1 : 0]} LIMIT ? OFFSET ?`,
      )
      .all(space, count, start);
  }

  countFolders(space: number): number {
    return this.database
      .prepare<[number]>(
        `SELECT count(*) FROM recycle_bin JOIN folders
         ON folders.recycled = recycle_bin.id AND folders.parent IS NULL WHERE recycle_bin.space = ?`,
      )
      .pluck()
      .get(space) as number;
  }

  entryOf(item: Folder | DriveFile): RecycleEntry {
    return this.database
      .prepare<[number], RecycleEntry>('SELECT * FROM recycle_bin WHERE id = ?')
      .get(item.recycled!)!;
  }

  /** Where the item lay; folders that are gone are made again. */
  oldPlace(entry: RecycleEntry, space: Space): Folder {
    const old = this.folders.byKey(entry.old_folder_key);
    if (old && old.recycled === null && old.space === space.id) return old;
    let place = this.folders.byId(space.top_folder)!;
    for (const name of JSON.parse(entry.old_path) as string[]) {
      place = this.folders.inFolder(place.id, name) ?? this.folders.add(place, name);
    }
    return place;
  }

  restoreFolder(folder: Folder, target: Folder): string {
    const name = freeFolderName(folder.name, (wanted) =>
      Boolean(this.folders.inFolder(target.id, wanted)),
    );
    this.folders.place(folder.id, target.id, name);
    this.takeOut(folder.recycled!);
    return name;
  }

  restoreFile(file: DriveFile, target: Folder): string {
    const name = freeName(file.name, (wanted) => Boolean(this.files.inFolder(target.id, wanted)));
    this.files.place(file.id, target.id, name);
    this.takeOut(file.recycled!);
    return name;
  }

  /** Deletes an entry's whole content for ever. */
  clear(entry: number): void {
    this.database.prepare('DELETE FROM files WHERE recycled = ?').run(entry);
    this.database.prepare('DELETE FROM folders WHERE recycled = ?').run(entry);
    this.database.prepare('DELETE FROM recycle_bin WHERE id = ?').run(entry);
  }

  clearAll(space: number): void {
    const entries = this.database
      .prepare<[number]>('SELECT id FROM recycle_bin WHERE space = ?')
      .pluck()
      .all(space) as number[];
    for (const entry of entries) this.clear(entry);
  }

  clearEnded(): void {
    const entries = this.database
      .prepare<[number]>('SELECT id FROM recycle_bin WHERE expires <= ?')
      .pluck()
      .all(believedTime(this.database, this.now())) as number[];
    for (const entry of entries) this.clear(entry);
  }

  private takeOut(entry: number): void {
    this.database.prepare('UPDATE files SET recycled = NULL WHERE recycled = ?').run(entry);
    this.database.prepare('UPDATE folders SET recycled = NULL WHERE recycled = ?').run(entry);
    this.database.prepare('DELETE FROM recycle_bin WHERE id = ?').run(entry);
  }

  private addEntry(place: Folder, size: number, keptFor: number): number {
    const now = this.now();
    const path = this.folders.path(place).slice(1);
    return Number(
      this.database
        .prepare(
          `INSERT INTO recycle_bin (space, old_folder_key, old_path, deleted, expires, size)
           VALUES (?, ?, ?, ?, ?, ?)`,
        )
        .run(
          place.space,
          place.key,
          JSON.stringify(path.map((folder) => folder.name)),
          now,
          now + keptFor,
          size,
        ).lastInsertRowid,
    );
  }
}
