import { Library } from '@base/fileKinds';
import type { Database } from './database';
import { itemOrders, type Above, type Folder, type ItemOrder } from './folders';
import { newKey } from './keys';
import { libraryOf } from './libraries';
import { nameOrder } from './nameOrder';
import { freeName } from './names';

export interface DriveFile {
  id: number;
  /** `file_id` of the commands. */
  key: string;
  space: number;
  /** None for what was put into the recycle bin. */
  folder: number | null;
  name: string;
  size: number;
  /** SHA-1 of the whole content, by which it lies in the blob folder. */
  sha: string;
  created: number;
  modified: number;
  /** Counts up whenever the content is replaced. */
  version: number;
  /** When that last happened. */
  replaced: number | null;
  library: number;
  library_group: number;
  /** JSON text of `MediaDetails`; empty when there are none. */
  details: string;
  /** Names the thumbnail in addresses that need no cookie; only pictures and videos have one. */
  thumb_key: string | null;
  /** Whose it is: whoever made it, also after others have replaced its content. */
  creator: number;
  /** Who brought its present content. */
  uploader: number;
  recycled: number | null;
  /** MD5 of the whole content; empty for a moment after a large one has arrived. */
  md5: string;
}

/** What the sender of a picture or video told about it. */
export interface MediaDetails {
  /** When a picture was taken, Unix milliseconds. */
  take_time?: number;
  /** Length of a video in milliseconds. */
  long_time?: number;
  width?: number;
  height?: number;
  latitude?: number;
  longitude?: number;
}

export interface NewFile {
  name: string;
  size: number;
  sha: string;
  modified: number;
  details: MediaDetails;
  uploader: number;
}

/** A `DriveFile`; conditions follow. */
export const selectFile =
  'SELECT files.*, md5 FROM files JOIN contents ON contents.sha = files.sha';

/** Not to be guessed, yet next to its neighbours' in the index: a commit writes far fewer pages. */
const KEY_OF_COPY = "printf('%08x', id & 0xffffffff) || lower(hex(randomblob(12)))";

/** Sets `@space`. Picture groups and thumbnail keys don't go along to another space. */
export const intoSpace = `space = @space,
  library_group = iif(library = ${Library.pictures}, 1, library_group),
  thumb_key = iif(thumb_key IS NULL, NULL, lower(hex(randomblob(16))))`;

export class Files {
  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  byKey(key: string): DriveFile | undefined {
    return this.database.prepare<[string], DriveFile>(`${selectFile} WHERE key = ?`).get(key);
  }

  /** Whether the file was deleted in that user's safebox. */
  isSealed(key: string, owner: number): boolean {
    const sealed = this.database.prepare('SELECT 1 FROM files_sealed WHERE key = ? AND owner = ?');
    return sealed.get(key, owner) !== undefined;
  }

  byId(id: number): DriveFile | undefined {
    return this.database.prepare<[number], DriveFile>(`${selectFile} WHERE id = ?`).get(id);
  }

  byThumbKey(key: string): DriveFile | undefined {
    return this.database.prepare<[string], DriveFile>(`${selectFile} WHERE thumb_key = ?`).get(key);
  }

  /** The file was to replace the other one, which has been changed or deleted meanwhile. */
  putBeside(file: DriveFile, meant: DriveFile): void {
    this.database
      .prepare('INSERT INTO files_beside VALUES (?, ?, ?)')
      .run(file.id, meant.id, meant.version);
  }

  /** Those that were to replace this file, until it has been saved twice since. */
  beside(file: DriveFile): DriveFile[] {
    return this.everBeside(file, file.version - 1);
  }

  /** The same however often it has been saved since. */
  everBeside({ id }: DriveFile, since = 0): DriveFile[] {
    return this.database
      .prepare<[number, number], DriveFile>(
        `${selectFile} WHERE recycled IS NULL
           AND id IN (SELECT file FROM files_beside WHERE meant = ? AND version >= ?)`,
      )
      .all(id, since);
  }

  inFolder(folder: number, name: string): DriveFile | undefined {
    return this.database
      .prepare<[number, string], DriveFile>(`${selectFile} WHERE folder = ? AND name = ?`)
      .get(folder, name);
  }

  /** The name for one more file there. */
  freeName(folder: number, name: string): string {
    return freeName(name, (wanted) => Boolean(this.inFolder(folder, wanted)));
  }

  /** Part of a folder's files. `reverse` false: names ascending, times newest first. */
  list(
    folder: number,
    order: ItemOrder = 'none',
    reverse = false,
    start = 0,
    count = -1,
  ): DriveFile[] {
    return this.database
      .prepare<[number, number, number], DriveFile>(
        `${selectFile} WHERE files.id IN (SELECT id FROM files WHERE folder = ?
           ORDER BY ${itemOrders[order][reverse ? 1 : 0]} LIMIT ? OFFSET ?)
         ORDER BY ${itemOrders[order][reverse ? 1 : 0]}`,
      )
      .all(folder, count, start);
  }

  /** The largest files of a space, or those that were changed longest ago. */
  first(space: number, order: 'largest' | 'oldest', count: number): DriveFile[] {
    const ranked = order === 'largest' ? 'size DESC, id DESC' : 'modified, id';
    // The first of all are among the first of each library, whose indexes have the order.
    const ofLibraries = Object.values(Library).map(
      (library) => `SELECT * FROM (SELECT id FROM files
        WHERE space = @space AND library = ${library} AND recycled IS NULL
        ORDER BY ${ranked} LIMIT @count)`,
    );
    return this.database
      .prepare<object, DriveFile>(
        `${selectFile} WHERE files.id IN (${ofLibraries.join(' UNION ALL ')})
         ORDER BY files.${ranked} LIMIT @count`,
      )
      .all({ space, count });
  }

  count(folder: number): number {
    return this.database
      .prepare<[number]>('SELECT count(*) FROM files WHERE folder = ?')
      .pluck()
      .get(folder) as number;
  }

  /** Puts a file into a folder. Its content must be among the stored ones. */
  add(folder: Folder, file: NewFile, key = newKey()): DriveFile {
    const now = this.now();
    const id = this.database
      .prepare(
        `INSERT INTO files (key, space, folder, name, name_order, size, sha, created, modified,
           library, library_group, taken, details, thumb_key, creator, uploader)
         VALUES (@key, @space, @folder, @name, @order, @size, @sha, @now, @modified,
           @library, @group, @taken, @details, @thumbKey, @uploader, @uploader)`,
      )
      .run({
        ...file,
        ...describe(file.name),
        key,
        space: folder.space,
        folder: folder.id,
        now,
        taken: file.details.take_time || now,
        details: detailsText(file.details),
      }).lastInsertRowid;
    return this.byId(Number(id))!;
  }

  /** Gives a file new content; it keeps its key and place, and stays whose it is. */
  replace(id: number, file: NewFile): DriveFile {
    this.database
      .prepare(
        `UPDATE files SET size = @size, sha = @sha, modified = @modified, version = version + 1,
           replaced = @now, taken = coalesce(@taken, created), details = @details,
           uploader = @uploader, thumb_key = CASE WHEN thumb_key IS NULL THEN NULL ELSE @thumbKey END
         WHERE id = @id`,
      )
      .run({
        id,
        now: this.now(),
        size: file.size,
        sha: file.sha,
        modified: file.modified,
        taken: file.details.take_time || null,
        details: detailsText(file.details),
        uploader: file.uploader,
        thumbKey: newKey(),
      });
    return this.byId(id)!;
  }

  /** The same content has come in its place, from a file of another date. */
  setModified(id: number, modified: number): DriveFile {
    this.database.prepare('UPDATE files SET modified = ? WHERE id = ?').run(modified, id);
    return this.byId(id)!;
  }

  /** The library follows the new ending. Within one kind, the file stays in the group where it was put. */
  rename(file: DriveFile, name: string): void {
    const place = describe(name);
    const before = libraryOf(file.name);
    const staysInGroup = place.library === before.library && place.group === before.group;
    this.database
      .prepare(
        `UPDATE files SET name = @name, name_order = @order, library = @library,
           library_group = @group, thumb_key = @thumbKey WHERE id = @id`,
      )
      .run({
        ...place,
        id: file.id,
        name,
        group: staysInGroup ? file.library_group : place.group,
        thumbKey: place.thumbKey && (file.thumb_key ?? place.thumbKey),
      });
  }

  private place(id: number, folder: number | null, name: string): void {
    this.database
      .prepare('UPDATE files SET folder = ?, name = ?, name_order = ? WHERE id = ?')
      .run(folder, name, nameOrder(name), id);
  }

  /** Puts the file into a folder of any space. */
  move({ id, space, recycled }: DriveFile, target: Above, name: string): void {
    this.place(id, target.id, name);
    if (recycled !== target.recycled) {
      this.database.prepare('UPDATE files SET recycled = ? WHERE id = ?').run(target.recycled, id);
    }
    if (space !== target.space) {
      this.database
        .prepare(`UPDATE files SET ${intoSpace} WHERE id = @id`)
        .run({ id, space: target.space });
    }
  }

  /** Copies the file under a new key. */
  copy(source: DriveFile, folder: Folder, name: string, uploader: number): DriveFile {
    this.copyAll([source.id], folder, uploader, name);
    return this.inFolder(folder.id, name)!;
  }

  /**
   * Copies the files with these ids under new keys; without an `uploader` they stay whose they are. Of a name that
   * was copied by an earlier step and has been given to another file since, the first copy stays.
   */
  copyAll(
    ids: number[],
    target: Above,
    uploader: number | null = null,
    name: string | null = null,
  ): void {
    this.database
      .prepare(
        `INSERT INTO files (key, space, folder, name, name_order, size, sha, created, modified,
           library, library_group, taken, details, thumb_key, creator, uploader, recycled)
         SELECT ${KEY_OF_COPY}, @space, @id, coalesce(@name, name), coalesce(@order, name_order),
           size, sha, @now, modified, library,
           iif(library = ${Library.pictures}, 1, library_group), taken, details,
           iif(thumb_key IS NULL, NULL, ${KEY_OF_COPY}),
           coalesce(@uploader, creator), coalesce(@uploader, uploader), @recycled
         FROM files WHERE id IN (SELECT value FROM json_each(@ids))
         ON CONFLICT (folder, name) DO NOTHING`,
      )
      .run({
        ...target,
        now: this.now(),
        uploader,
        ids: JSON.stringify(ids),
        name,
        order: name === null ? null : nameOrder(name),
      });
  }
}

export function readDetails(file: DriveFile): MediaDetails {
  return file.details ? (JSON.parse(file.details) as MediaDetails) : {};
}

function detailsText(details: MediaDetails): string {
  const known = Object.entries(details).filter(([, value]) => value);
  return known.length > 0 ? JSON.stringify(Object.fromEntries(known)) : '';
}

function describe(name: string) {
  const { library, group } = libraryOf(name);
  const hasThumbnail = library === Library.pictures || library === Library.videos;
  return { order: nameOrder(name), library, group, thumbKey: hasThumbnail ? newKey() : null };
}
