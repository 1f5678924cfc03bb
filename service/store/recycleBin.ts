import { believedTime } from './believedTime';
import type { Steps } from './commits';
import type { Database } from './database';
import type { DriveFile } from './files';
import { ITEMS_OF_STEP, type Folder, type Folders } from './folders';
import type { Files } from './files';
import { tidily } from './formerForm';
import type { Space } from './spaces';
import type { StandIns } from './standIns';
import type { Trees } from './trees';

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
  /** Number of folders and files that it holds. */
  items: number;
  /**
   * Only what is `kept` shows in the bin. A `draft` is a tree that is being built; the other two wait
   * until no item names them any more.
   */
  state: 'kept' | 'draft' | 'restored' | 'cleared';
}

type EntryContent = Pick<RecycleEntry, 'size' | 'items'>;

export type RecycledFolder = RecycleEntry & { key: string; name: string };
export type RecycledFile = RecycledFolder & { thumb_key: string | null };

const ENTRIES_OF_STEP = 1000;
const LIFETIME_OF_DRAFTS = 24 * 60 * 60 * 1000;

/** Part of a space's bin; `hidden` are the ids of entries that are left out. */
type BinPart = [
  space: number,
  order?: keyof typeof orders,
  reverse?: boolean,
  start?: number,
  count?: number,
  hidden?: number[],
];

const folderEntries =
  'recycle_bin JOIN folders ON folders.recycled = recycle_bin.id AND folders.parent IS NULL';
const fileEntries =
  'recycle_bin JOIN files ON files.recycled = recycle_bin.id AND files.folder IS NULL';
const isListed = `recycle_bin.space = ? AND state = 'kept'
  AND recycle_bin.id NOT IN (SELECT value FROM json_each(?))`;
const orders = {
  name: ['name_order, recycle_bin.id', 'name_order DESC, recycle_bin.id DESC'],
  time: ['deleted DESC, recycle_bin.id DESC', 'deleted, recycle_bin.id'],
} as const;

/** Deleted items of all spaces. A folder is one entry with everything that lay in it. */
export class RecycleBin {
  private tellFreed = () => {};

  constructor(
    private readonly database: Database,
    private readonly folders: Folders,
    private readonly files: Files,
    private readonly trees: Trees,
    private readonly standIns: StandIns,
    private readonly now: () => number,
  ) {}

  /** Runs within the last commit of each freeing of a space. */
  whenFreed(tell: () => void): void {
    this.tellFreed = tell;
  }

  /** The folder is in the bin, or cleared, at once; the steps bring its content along. */
  putFolder(folder: Folder, keptFor: number): Steps {
    const place = this.folders.byId(folder.parent!)!;
    const entry = this.addEntry(folder.space, place, this.contentOf(folder), keptFor);
    if (keptFor <= 0) this.setState(entry, 'cleared');
    return this.trees.detach(folder, entry);
  }

  putFile(file: DriveFile, keptFor: number): void {
    if (keptFor <= 0) {
      this.database.prepare('DELETE FROM files WHERE id = ?').run(file.id);
      return;
    }
    const place = this.folders.byId(file.folder!)!;
    const entry = this.addEntry(file.space, place, { size: file.size, items: 1 }, keptFor);
    this.files.move(file, { id: null, space: file.space, recycled: entry }, file.name);
  }

  /** Leaves a copy of the file there, as if it had been deleted from where it lies, or lay. */
  putCopy(file: DriveFile, keptFor: number): void {
    const place =
      file.folder === null
        ? this.folders.byKey(this.entryOf(file).old_folder_key)!
        : this.folders.byId(file.folder)!;
    const entry = this.addEntry(file.space, place, { size: file.size, items: 1 }, keptFor);
    const above = { id: null, space: file.space, recycled: entry };
    this.files.copyAll([file.id], above);
  }

  /** A folder that nobody sees until it is restored. A restart clears it. */
  addDraft(place: Folder, name: string, creator?: number): Folder {
    const nothing = { size: 0, items: 0 };
    const entry = this.addEntry(place.space, place, nothing, LIFETIME_OF_DRAFTS);
    this.setState(entry, 'draft');
    return this.folders.add({ id: null, space: place.space, recycled: entry }, name, creator);
  }

  isDraft({ key }: Folder): boolean {
    const folder = this.folders.byKey(key);
    return Boolean(folder?.recycled) && this.entryOf(folder!).state === 'draft';
  }

  listFolders(...part: BinPart): Iterable<RecycledFolder> {
    return this.list(`folders.key, folders.name FROM ${folderEntries}`, ...part);
  }

  listFiles(...part: BinPart): Iterable<RecycledFile> {
    return this.list(`files.key, files.name, files.thumb_key FROM ${fileEntries}`, ...part);
  }

  countFolders(space: number, hidden: number[] = []): number {
    return this.count(folderEntries, space, hidden);
  }

  countFiles(space: number, hidden: number[] = []): number {
    return this.count(fileEntries, space, hidden);
  }

  private count(entries: string, space: number, hidden: number[]): number {
    return this.database
      .prepare<[number, string]>(`SELECT count(*) FROM ${entries} WHERE ${isListed}`)
      .pluck()
      .get(space, JSON.stringify(hidden)) as number;
  }

  /** What clearing the bin would free. */
  countBytes(space: number): number {
    return this.database
      .prepare<[number]>("SELECT total(size) FROM recycle_bin WHERE space = ? AND state = 'kept'")
      .pluck()
      .get(space) as number;
  }

  /** When the last of what is in the bin was deleted; 0 when it is empty. */
  latest(space: number): number {
    return this.database
      .prepare<[number]>(
        "SELECT ifnull(max(deleted), 0) FROM recycle_bin WHERE space = ? AND state = 'kept'",
      )
      .pluck()
      .get(space) as number;
  }

  entryOf(item: Folder | DriveFile): RecycleEntry {
    return this.database
      .prepare<[number], RecycleEntry>('SELECT * FROM recycle_bin WHERE id = ?')
      .get(item.recycled!)!;
  }

  /** Where the item lay. Folders that are gone, or are in the bin themselves, are made again. */
  oldPlace(entry: RecycleEntry, space: Space): Folder {
    const old = this.folders.byKey(entry.old_folder_key);
    if (old?.space === space.id) return this.placeOf(old, space);
    let place = this.folders.byId(space.top_folder)!;
    for (const name of JSON.parse(entry.old_path) as string[]) {
      place = this.folders.inFolder(place.id, name) ?? this.folders.add(place, name);
    }
    return place;
  }

  /**
   * The folder is back at once; the steps bring its content along, and what was restored from it
   * before. A crash before their end leaves that in a folder of its own.
   */
  restoreFolder(folder: Folder, target: Folder): Steps {
    const standIn = this.standIns.find(folder, target);
    const name = this.folders.freeName(target.id, folder.name);
    this.setState(folder.recycled!, 'restored');
    const following = this.trees.move(folder, target, name);
    return standIn ? inTurn(following, this.standIns.giveWay(standIn, folder, name)) : following;
  }

  restoreFile(file: DriveFile, target: Folder): void {
    this.files.move(file, target, this.files.freeName(target.id, file.name));
    this.database.prepare('DELETE FROM recycle_bin WHERE id = ?').run(file.recycled);
  }

  /** The entry is gone for ever at once; the steps free its space. */
  clear(entry: number): Steps {
    this.clearDrafts('id = ?', entry);
    this.setState(entry, 'cleared');
    return this.purge('id = ?', entry);
  }

  /** A space's top folder is gone for ever, with all in it, but not freed yet. */
  clearTop(top: Folder): void {
    const entry = this.addEntry(top.space, top, this.contentOf(top), 0);
    this.trees.detach(top, entry);
    this.setState(entry, 'cleared');
  }

  /** All that was deleted until then, or until now, is gone for ever, but not freed yet. */
  *clearAll(space: number, until = this.latest(space)): Steps {
    const some = this.database.prepare(
      `UPDATE recycle_bin SET state = 'cleared' WHERE id IN (
         SELECT id FROM recycle_bin
         WHERE space = ? AND state = 'kept' AND deleted <= ? LIMIT ${ENTRIES_OF_STEP})`,
    );
    while (some.run(space, until).changes === ENTRIES_OF_STEP) yield;
  }

  /** Clears the entries of a space whose time has ended; false when there are none. */
  clearEnded(space: number): boolean {
    return tidily(() => this.endEntries('space = ?', space));
  }

  /** Frees the room of all that was cleared in a space. */
  *free(space: number): Steps {
    yield* inTidySteps(this.purge('space = ?', space));
    this.tellFreed();
  }

  /** What has come into a draft was never measured. */
  clearDrafts(condition = 'TRUE', ...values: number[]): void {
    this.database
      .prepare(
        `UPDATE recycle_bin SET state = 'cleared',
           (size, items) = (
             SELECT coalesce(sum(size), 0),
               count(*) + (SELECT count(*) FROM folders WHERE recycled = recycle_bin.id)
             FROM files WHERE recycled = recycle_bin.id)
         WHERE state = 'draft' AND ${condition}`,
      )
      .run(...values);
  }

  /** Clears what has ended in all spaces, and finishes every change that was broken off. */
  tidy(): Steps {
    return inTidySteps(this.finishAll());
  }

  private *finishAll(): Steps {
    this.endEntries('TRUE');
    yield* this.trees.settleAll();
    // What still has folders now was cleared, and not restored.
    this.database
      .prepare(
        `UPDATE recycle_bin SET state = 'cleared' WHERE state = 'restored'
           AND EXISTS (SELECT 1 FROM folders WHERE recycled = recycle_bin.id)`,
      )
      .run();
    this.database.prepare("DELETE FROM recycle_bin WHERE state = 'restored'").run();
    yield* this.purge('TRUE');
  }

  private placeOf(folder: Folder, space: Space): Folder {
    if (this.folders.path(folder)[0].recycled === null) return folder;
    const above =
      folder.parent === null
        ? this.oldPlace(this.entryOf(folder), space)
        : this.placeOf(this.folders.byId(folder.parent)!, space);
    return this.standIns.inPlaceOf(folder, above);
  }

  private list<Entry>(
    source: string,
    ...[space, order = 'name', reverse = false, start = 0, count = -1, hidden = []]: BinPart
  ): Iterable<Entry> {
    return this.database
      .prepare<[number, string, number, number], Entry>(
        `SELECT recycle_bin.*, ${source} WHERE ${isListed}
         ORDER BY ${orders[order][reverse ? 1 : 0]} LIMIT ? OFFSET ?`,
      )
      .iterate(space, JSON.stringify(hidden), count, start);
  }

  private endEntries(condition: string, ...values: number[]): boolean {
    const { changes } = this.database
      .prepare(
        `UPDATE recycle_bin SET state = 'cleared'
         WHERE expires <= ? AND state IN ('kept', 'draft') AND ${condition}`,
      )
      .run(believedTime(this.database, this.now()), ...values);
    return changes > 0;
  }

  /**
   * Each step looks its entries up anew: another may have finished them, and their ids be in use again. The
   * oldest comes first, as what it holds may have lain in a folder of a later one.
   */
  private *purge(condition: string, ...values: number[]): Steps {
    const next = this.database
      .prepare<number[], number>(
        `SELECT id FROM recycle_bin WHERE state = 'cleared' AND ${condition}
         ORDER BY space, id LIMIT ${ITEMS_OF_STEP}`,
      )
      .pluck();
    for (let some = next.all(...values); some.length > 0; some = next.all(...values)) {
      const [first] = some;
      if (!this.purgeFiles(some) && !this.trees.settleInEntry(first)) this.purgeSome(first);
      yield;
    }
  }

  /** The entries of a single file go together; false when there are none. */
  private purgeFiles(entries: number[]): boolean {
    const removed = this.database
      .prepare<[string], number>(
        // Without the folders' entries: each step would go through all their files, and find none of these.
        `DELETE FROM files WHERE recycled IN (
           SELECT value FROM json_each(?)
           WHERE NOT EXISTS (SELECT 1 FROM folders WHERE recycled = value)) RETURNING recycled`,
      )
      .pluck()
      .all(JSON.stringify(entries));
    this.database
      .prepare('DELETE FROM recycle_bin WHERE id IN (SELECT value FROM json_each(?))')
      .run(JSON.stringify(removed));
    return removed.length > 0;
  }

  /**
   * The entry tells of what is left. A folder stays, empty but with its levels, while something is in the
   * bin that was deleted from it.
   */
  private purgeSome(entry: number): void {
    const files = this.database
      .prepare<[number], number>(
        `DELETE FROM files WHERE id IN (
           SELECT id FROM files WHERE recycled = ? LIMIT ${ITEMS_OF_STEP}) RETURNING size`,
      )
      .pluck()
      .all(entry);
    const remove = (statement: string) => this.database.prepare(statement).run(entry).changes;
    const emptyFolders = `DELETE FROM folders WHERE id IN (
      SELECT id FROM folders AS own
      WHERE recycled = ? AND NOT EXISTS (SELECT 1 FROM folders WHERE parent = own.id)
        AND NOT EXISTS (
          SELECT 1 FROM recycle_bin WHERE old_folder_key = own.key AND id != own.recycled)
      ORDER BY id DESC LIMIT ${ITEMS_OF_STEP})`;
    const folders = files.length < ITEMS_OF_STEP ? remove(emptyFolders) : 0;
    const bytes = files.reduce((sum, size) => sum + size, 0);
    this.database
      .prepare('UPDATE recycle_bin SET size = size - ?, items = items - ? WHERE id = ?')
      .run(bytes, files.length + folders, entry);
    if (files.length === ITEMS_OF_STEP || folders > 0) return;
    const emptyEntry = `DELETE FROM recycle_bin
      WHERE id = ? AND NOT EXISTS (SELECT 1 FROM folders WHERE recycled = recycle_bin.id)`;
    if (remove(emptyEntry) === 0) this.setState(entry, 'restored');
  }

  private setState(entry: number, state: RecycleEntry['state']): void {
    this.database.prepare('UPDATE recycle_bin SET state = ? WHERE id = ?').run(state, entry);
  }

  private contentOf(folder: Folder): EntryContent {
    const { bytes: size, folders, files } = this.folders.size(folder.id);
    return { size, items: 1 + folders + files };
  }

  /** An item is deleted in its own space, also when the folders above it have just gone to another one. */
  private addEntry(
    space: number,
    place: Folder,
    { size, items }: EntryContent,
    keptFor: number,
  ): number {
    const now = this.now();
    const path = this.folders.path(place).slice(1);
    return Number(
      this.database
        .prepare(
          `INSERT INTO recycle_bin (space, old_folder_key, old_path, deleted, expires, size, items)
           VALUES (?, ?, ?, ?, ?, ?, ?)`,
        )
        .run(
          space,
          place.key,
          JSON.stringify(path.filter((each) => each.space === space).map(({ name }) => name)),
          now,
          now + keptFor,
          size,
          items,
        ).lastInsertRowid,
    );
  }
}

function* inTidySteps(steps: Steps): Steps {
  while (!tidily(() => steps.next()).done) yield;
}

function* inTurn(...works: Steps[]): Steps {
  for (const work of works) yield* work;
}
