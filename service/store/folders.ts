import type { Database } from './database';
import { newKey } from './keys';
import { nameOrder } from './nameOrder';
import { freeFolderName } from './names';

export interface Folder {
  id: number;
  /** `dir_key` of the commands. */
  key: string;
  space: number;
  /** None for a space's top folder and for what was put into the recycle bin. */
  parent: number | null;
  name: string;
  created: number;
  modified: number;
  /** Entry of the recycle bin with which the folder went there. */
  recycled: number | null;
  /** Who made it or copied it there; none where the service did. */
  creator: number | null;
}

/** What an item takes from the folder above it. The tops of spaces and of the bin's entries have none. */
export type Above = Pick<Folder, 'space' | 'recycled'> & { id: number | null };

export interface FolderSize {
  folders: number;
  files: number;
  bytes: number;
}

/** How somebody's folders in a folder differ from those that lie there. Both hold ids. */
export interface FolderSight {
  hidden: number[];
  /** From further below, where all between is hidden: here is where they can be reached. */
  raised: number[];
}

const everything: FolderSight = { hidden: [], raised: [] };

export type ItemOrder = 'none' | 'name' | 'time';

/** Folders, and files, that one step of a long change takes. */
export const ITEMS_OF_STEP = 100;

/** All folders at and below the folder `?`, but not at and below those of the JSON list `?`. */
const tree = `WITH RECURSIVE tree (id) AS (
  VALUES (?) UNION ALL SELECT folders.id FROM folders JOIN tree ON folders.parent = tree.id
  WHERE folders.id NOT IN (SELECT value FROM json_each(?)))`;

/** Of folders and of files. Those of one time stand by their keys, as in the clients' own lists. */
export const itemOrders: Record<ItemOrder, [usual: string, reverse: string]> = {
  none: ['name_order, id', 'name_order, id'],
  name: ['name_order, id', 'name_order DESC, id DESC'],
  time: ['modified DESC, key', 'modified, key'],
};

export class Folders {
  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  byKey(key: string): Folder | undefined {
    return this.database.prepare<[string], Folder>('SELECT * FROM folders WHERE key = ?').get(key);
  }

  byId(id: number): Folder | undefined {
    return this.database.prepare<[number], Folder>('SELECT * FROM folders WHERE id = ?').get(id);
  }

  inFolder(parent: number, name: string): Folder | undefined {
    return this.database
      .prepare<[number, string], Folder>('SELECT * FROM folders WHERE parent = ? AND name = ?')
      .get(parent, name);
  }

  /** The name for one more folder there. */
  freeName(parent: number, name: string): string {
    return freeFolderName(name, (wanted) => Boolean(this.inFolder(parent, wanted)));
  }

  /** Part of a folder's sub-folders. `reverse` false: names ascending, times newest first. */
  list(
    parent: number,
    order: ItemOrder = 'none',
    reverse = false,
    start = 0,
    count = -1,
    { hidden, raised } = everything,
  ): Folder[] {
    // An index gives the order, but not where folders from elsewhere stand among them.
    const orRaised = raised.length > 0 ? 'OR id IN (SELECT value FROM json_each(@raised))' : '';
    return this.database
      .prepare<object, Folder>(
        `SELECT * FROM folders
         WHERE parent = @parent AND id NOT IN (SELECT value FROM json_each(@hidden)) ${orRaised}
         ORDER BY ${itemOrders[order][reverse ? 1 : 0]} LIMIT @count OFFSET @start`,
      )
      .all({
        parent,
        hidden: JSON.stringify(hidden),
        ...(orRaised && { raised: JSON.stringify(raised) }),
        count,
        start,
      });
  }

  count(parent: number, { hidden, raised } = everything): number {
    const own = this.database
      .prepare<[number]>('SELECT count(*) FROM folders WHERE parent = ?')
      .pluck()
      .get(parent) as number;
    return own - hidden.length + raised.length;
  }

  /** The next sub-folders, in an order that renaming doesn't change. */
  childrenAfter(parent: number, after: number): Folder[] {
    return this.database
      .prepare<[number, number], Folder>(
        `SELECT * FROM folders WHERE parent = ? AND id > ? ORDER BY id LIMIT ${ITEMS_OF_STEP}`,
      )
      .all(parent, after);
  }

  fileIdsAfter(folder: number, after: number): number[] {
    return this.database
      .prepare(
        `SELECT id FROM files WHERE folder = ? AND id > ? ORDER BY id LIMIT ${ITEMS_OF_STEP}`,
      )
      .pluck()
      .all(folder, after) as number[];
  }

  /** The folders from the space's top folder down to this one. */
  path(folder: Folder): Folder[] {
    const path = [folder];
    while (path[0].parent !== null) path.unshift(this.byId(path[0].parent)!);
    return path;
  }

  /** Number of levels that the folder holds, itself included. */
  height(id: number): number {
    return this.database
      .prepare<[number]>(
        `WITH RECURSIVE levels (id, level) AS (
           VALUES (?, 1) UNION ALL
           SELECT folders.id, level + 1 FROM folders JOIN levels ON folders.parent = levels.id)
         SELECT max(level) FROM levels`,
      )
      .pluck()
      .get(id) as number;
  }

  /** What lies below the folder at every depth, without the hidden folders and their content. */
  size(id: number, hidden: number[] = []): FolderSize {
    return this.database
      .prepare<[number, string], FolderSize>(
        `${tree} SELECT (SELECT count(*) - 1 FROM tree) AS folders, count(*) AS files,
           coalesce(sum(size), 0) AS bytes
         FROM files WHERE folder IN (SELECT id FROM tree)`,
      )
      .get(id, JSON.stringify(hidden))!;
  }

  /** The folder and all below it, each behind the one above it, with the ids of the files in it. */
  tree(id: number): (Pick<Folder, 'id' | 'parent' | 'key' | 'name'> & { files: number[] })[] {
    return this.database
      .prepare<[number, string], Folder & { files: string }>(
        `${tree} SELECT id, parent, key, name,
           (SELECT json_group_array(id ORDER BY id) FROM files WHERE folder = folders.id) AS files
         FROM tree CROSS JOIN folders USING (id)`,
      )
      .all(id, '[]')
      .map((folder) => ({ ...folder, files: JSON.parse(folder.files) as number[] }));
  }

  /** Bytes of the files that lie directly in the folder. */
  ownBytes(id: number): number {
    return this.database
      .prepare<[number]>('SELECT coalesce(sum(size), 0) FROM files WHERE folder = ?')
      .pluck()
      .get(id) as number;
  }

  add(parent: Above, name: string, creator?: number): Folder {
    const now = this.now();
    const id = this.database
      .prepare(
        `INSERT INTO folders (key, space, parent, name, name_order, created, modified, recycled,
           creator)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      )
      .run(
        newKey(),
        parent.space,
        parent.id,
        name,
        nameOrder(name),
        now,
        now,
        parent.recycled,
        creator ?? null,
      ).lastInsertRowid;
    return this.byId(Number(id))!;
  }

  rename(id: number, name: string): void {
    this.database
      .prepare('UPDATE folders SET name = ?, name_order = ?, modified = ? WHERE id = ?')
      .run(name, nameOrder(name), this.now(), id);
  }

  place(id: number, parent: number | null, name: string): void {
    this.database
      .prepare('UPDATE folders SET parent = ?, name = ?, name_order = ? WHERE id = ?')
      .run(parent, name, nameOrder(name), id);
  }

  /** Those of the files that are no longer in the folder. */
  filesGoneFrom(folder: number, files: number[]): number[] {
    return this.database
      .prepare(
        'SELECT id FROM files WHERE id IN (SELECT value FROM json_each(?)) AND folder IS NOT ?',
      )
      .pluck()
      .all(JSON.stringify(files), folder) as number[];
  }
}
