import { Library } from '@base/fileKinds';
import type { Steps } from './commits';
import type { Database } from './database';
import { selectFile, type DriveFile } from './files';
import { onlineGroups } from './libraries';
import type { LibraryChange } from './libraryChanges';
import { nameOrder } from './nameOrder';
import { isSeen, sightParameters, unseen, wholeSight, type Sight } from './sight';

export type LibraryOrder = 'modified' | 'name_order' | 'taken' | 'size';

export interface LibraryQuery {
  space: number;
  library: number;
  /** Documents: their kind; pictures: their picture group; 0: all. */
  group: number;
  order: LibraryOrder;
  descending: boolean;
  /** The last file of the page before. */
  after?: LibraryPosition;
  count: number;
}

/** A place in an order that stays where it is when files come and go. Equal files stand by their keys. */
export interface LibraryPosition {
  value: number | string;
  key: string;
}

export interface PictureGroup {
  number: number;
  name: string;
  pictures: number;
  cover: DriveFile | undefined;
}

/** The group of all pictures that are in no other; it always exists. */
export const FIRST_PICTURE_GROUP = 1;

const MOST_TOUCHED = 10_000;

/** Files of a whole space by what they are, and the groups into which people sort their pictures. */
export class LibraryFiles {
  /** Contents of which no small picture could be made. */
  private readonly unreadable = new Set<string>();

  constructor(private readonly database: Database) {}

  /** Whatever has this content can't be shown, so it is no group's cover until the next start. */
  noteUnreadable(sha: string): void {
    this.unreadable.add(sha);
  }

  list(query: LibraryQuery): DriveFile[] {
    const { order, after, library, group } = query;
    const [direction, beyond] = query.descending ? ['DESC', '<'] : ['ASC', '>'];
    const filesOf = (place: string) =>
      `${selectFile} WHERE space = @space AND library = @library AND recycled IS NULL ${place}
         ${after ? `AND files.${order} ${beyond}= @value` : ''}
         ${after ? `AND (files.${order} ${beyond} @value OR files.key > @key)` : ''}`;
    const inGroup = (name: string) => filesOf(`AND library_group = ${name} AND library_group != 0`);
    const online = library === Library.documents ? onlineGroups.get(group) : undefined;
    // The index has each group in order; a condition for two would sort them all.
    const groups = inGroup('@group') + (online ? ` UNION ALL ${inGroup('@online')}` : '');
    return this.database
      .prepare<unknown[], DriveFile>(
        `${group ? groups : filesOf('')}
         ORDER BY files.${order} ${direction}, files.key LIMIT @count`,
      )
      .all({ ...query, ...after, online });
  }

  /** Whether the file's library has another one of the same name. Pictures are known by their looks. */
  sharesName(file: DriveFile): boolean {
    return Boolean(
      this.database
        .prepare(
          `SELECT 1 FROM files AS own JOIN files AS other INDEXED BY library_by_name
             ON other.space = own.space AND other.library = own.library
             AND other.name_order = own.name_order AND other.id != own.id
           WHERE own.id = ? AND own.library != ${Library.pictures}
             AND other.recycled IS NULL AND other.name = own.name LIMIT 1`,
        )
        .get(file.id),
    );
  }

  /**
   * Keys of the files whose entries in the library's list may be others after these changes, with those that
   * have left it. Nothing when there are too many.
   */
  *touched(
    space: number,
    library: number,
    changes: LibraryChange[],
  ): Steps<Set<string> | undefined> {
    const touched = new Set<string>();
    const folders = new Set<number>();
    const namesakes = this.database
      .prepare<unknown[], string>(
        `SELECT key FROM files INDEXED BY library_by_name WHERE space = ? AND library = ?
           AND name_order = ? AND recycled IS NULL AND name = ?`,
      )
      .pluck();
    for (const change of changes) {
      if (change.library === undefined) folders.add(change.folder);
      else touched.add(change.file);
      // Whether an entry tells its folder depends on others of the same name.
      const name = library === Library.pictures ? undefined : change.name;
      const same = name ? namesakes.iterate(space, library, nameOrder(name), name) : [];
      for (const key of same) touched.add(key);
      yield;
    }
    const inFolder = this.database
      .prepare<unknown[], string>('SELECT key FROM files WHERE folder = ? AND library = ?')
      .pluck();
    const below = this.database
      .prepare<[number], number>('SELECT id FROM folders WHERE parent = ?')
      .pluck();
    for (const folder of folders) {
      for (const key of inFolder.iterate(folder, library)) touched.add(key);
      for (const id of below.iterate(folder)) folders.add(id);
      if (touched.size + folders.size > MOST_TOUCHED) return undefined;
      yield;
    }
    return touched.size > MOST_TOUCHED ? undefined : touched;
  }

  /** Contents of pictures and films whose day is still that of their last change, in order. */
  undated(count: number, after = ''): string[] {
    return this.database
      .prepare<[string, number], string>(
        'SELECT sha FROM undated WHERE sha > ? ORDER BY sha LIMIT ?',
      )
      .pluck()
      .all(after, count);
  }

  /** Without a time they stay where they are. */
  date(sha: string, time: number | undefined): void {
    if (time) {
      this.database
        .prepare(
          `UPDATE files SET taken = @time,
             details = json_set(iif(details = '', '{}', details), '$.take_time', cast(@time AS INTEGER))
           WHERE sha = @sha AND library IN (${Library.pictures}, ${Library.videos})
             AND taken != @time`,
        )
        .run({ sha, time });
    }
    this.database.prepare('DELETE FROM undated WHERE sha = ?').run(sha);
  }

  position(file: DriveFile, order: LibraryOrder): LibraryPosition {
    const value = this.database
      .prepare<[number]>(`SELECT ${order} FROM files WHERE id = ?`)
      .pluck()
      .get(file.id) as number | string;
    return { value, key: file.key };
  }

  /** With counts and covers of what that sight holds. */
  pictureGroups(space: number, sight: Sight): PictureGroup[] {
    const rows = this.database
      .prepare<[number], { number: number; name: string }>(
        'SELECT number, name FROM picture_groups WHERE space = ? ORDER BY number',
      )
      .all(space);
    if (rows[0]?.number !== FIRST_PICTURE_GROUP) {
      rows.unshift({ number: FIRST_PICTURE_GROUP, name: '未分组' });
    }
    return rows.map(({ number, name }) => ({
      number,
      name,
      pictures: this.countPictures(space, number, sight),
      cover: this.coverOf(space, number, sight),
    }));
  }

  hasPictureGroup(space: number, number: number): boolean {
    const find = this.database.prepare(
      'SELECT 1 FROM picture_groups WHERE space = ? AND number = ?',
    );
    return number === FIRST_PICTURE_GROUP || Boolean(find.get(space, number));
  }

  addPictureGroup(space: number, name: string): number {
    const number = this.database
      .prepare<[number]>(
        `UPDATE spaces SET last_picture_group = last_picture_group + 1 WHERE id = ?
         RETURNING last_picture_group`,
      )
      .pluck()
      .get(space) as number;
    this.database
      .prepare('INSERT INTO picture_groups (space, number, name) VALUES (?, ?, ?)')
      .run(space, number, name);
    return number;
  }

  renamePictureGroup(space: number, number: number, name: string): void {
    this.database
      .prepare('UPDATE picture_groups SET name = ? WHERE space = ? AND number = ?')
      .run(name, space, number);
  }

  /** The group's pictures go to the first group. */
  removePictureGroup(space: number, number: number): void {
    for (const place of ['IS NULL AND library_group != 0', 'IS NOT NULL']) {
      this.database
        .prepare(
          `UPDATE files SET library_group = ${FIRST_PICTURE_GROUP}
           WHERE space = ? AND library = ${Library.pictures} AND library_group = ?
             AND recycled ${place}`,
        )
        .run(space, number);
    }
    this.database
      .prepare('DELETE FROM picture_groups WHERE space = ? AND number = ?')
      .run(space, number);
  }

  setGroup(file: DriveFile, number: number): void {
    this.database.prepare('UPDATE files SET library_group = ? WHERE id = ?').run(number, file.id);
  }

  setCover(space: number, number: number, file: DriveFile): void {
    this.database
      .prepare(
        `INSERT INTO picture_groups (space, number, name, cover) VALUES (?, ?, '未分组', ?)
         ON CONFLICT (space, number) DO UPDATE SET cover = excluded.cover`,
      )
      .run(space, number, file.id);
  }

  hasCover(space: number, number: number): boolean {
    return this.chosenCover(space, number, wholeSight) !== undefined;
  }

  private countPictures(space: number, group: number, sight: Sight): number {
    return this.database
      .prepare<object>(`${unseen} SELECT count(*) FROM files ${picturesOf(sight)}`)
      .pluck()
      .get({ space, group, ...sightParameters(sight) }) as number;
  }

  /** The chosen picture while it is still in the group, else the newest one that can be shown. */
  private coverOf(space: number, group: number, sight: Sight): DriveFile | undefined {
    const chosen = this.chosenCover(space, group, sight);
    if (chosen && !this.unreadable.has(chosen.sha)) return chosen;
    const newestFirst = this.database.prepare<object, DriveFile>(
      `${unseen} ${selectFile} ${picturesOf(sight)} ORDER BY modified DESC, files.id DESC`,
    );
    for (const file of newestFirst.iterate({ space, group, ...sightParameters(sight) })) {
      if (!this.unreadable.has(file.sha)) return file;
    }
    return undefined;
  }

  private chosenCover(space: number, group: number, sight: Sight): DriveFile | undefined {
    return this.database
      .prepare<object, DriveFile>(
        `${unseen} ${selectFile} ${picturesOf(sight)} AND files.id =
           (SELECT cover FROM picture_groups WHERE space = @space AND number = @group)`,
      )
      .get({ space, group, ...sightParameters(sight) });
  }
}

function picturesOf(sight: Sight): string {
  return `WHERE space = @space AND library = ${Library.pictures} AND library_group = @group
    AND library_group != 0 AND recycled IS NULL ${isSeen(sight, 'folder')}`;
}
