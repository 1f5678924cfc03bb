import { createHash } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import { decodeAnswer, resultCodes } from '@protocol';
import type { PlainRecord } from '../records';
import type { EntryTable } from './entryTable';
import { FolderPaths } from './folderPaths';
import {
  FOLDER,
  folderList,
  libraryList,
  orderOf,
  subjectOf,
  type ListPage,
  type ListQuery,
} from './listQuery';
import { ListStore, type KeptList } from './listStore';
import { isDamage, isStorageFault, openCache, openMemoryCache, removeCache } from './schema';

/** What the service is told when it is asked for a list. */
export interface KnownList {
  /** By it the service knows what has changed since; empty when the list isn't known. */
  version: string;
  /** What was done here until then shows in the answer. */
  deeds: number;
}

/** What the service answered, and the page that was asked for; `code` tells why there is none. */
export interface SavedList {
  code: number;
  page: ListPage;
  /** Whether the way to the folder is known. */
  hasPath: boolean;
}

interface Items {
  dirs: PlainRecord[];
  files: PlainRecord[];
}

/** An item's new record, of its kind; neither when it has left the list. */
type Change = Partial<Record<keyof Items, PlainRecord>>;

/** The file's new fields; none when it was removed. */
interface Deed {
  number: number;
  fields?: PlainRecord;
}

const MOST_LISTS = 5000;

/**
 * The local database of one user's drive. A cache: one that is damaged is made anew, and where none
 * can be written it lives in memory.
 */
export class DriveCache {
  private database_!: Database;
  private store_!: ListStore;
  private paths_!: FolderPaths;
  /**
   * What these lists still have to learn, by the items' keys. Each learns it when it is needed next:
   * much work comes in thousands of calls, and each would write a long list anew. After a crash the
   * service's next answer tells.
   */
  private readonly changes_ = new Map<string, Map<string, Change>>();
  /**
   * What was done here to the files of the libraries, by their keys. The lists themselves stay as the service
   * gave them, or what it says has changed since would not fit.
   */
  private readonly deeds_ = new Map<string, Map<string, Deed>>();
  private latestDeed_ = 0;
  /** Libraries as they are after that. */
  private readonly current_ = new WeakMap<
    EntryTable,
    { deeds: unknown; latest: number; files: EntryTable }
  >();
  private path_ = '';

  /** Without a path it lives in memory. */
  open(path: string): void {
    this.path_ = path;
    this.use_(path ? openCache(path) : openMemoryCache());
    const tooMany = 'DELETE FROM lists WHERE id <= (SELECT max(id) FROM lists) - ?';
    this.database_.prepare(tooMany).run(MOST_LISTS);
  }

  /** After an error: a cache that works, with nothing in it. Answers false when it can't help. */
  recover(error: unknown): boolean {
    if (!isStorageFault(error)) return false;
    this.database_?.close();
    if (isDamage(error)) {
      removeCache(this.path_);
      this.use_(openCache(this.path_));
    } else {
      this.use_(openMemoryCache());
    }
    return true;
  }

  /** Begins with new files: what is merely deleted stays readable in the old ones. */
  erase(): void {
    this.database_.close();
    if (this.path_) removeCache(this.path_);
    this.open(this.path_);
  }

  /** Writes what the last call left to be written, so that nobody has to wait for it. */
  flush(): void {
    this.store_.flush();
  }

  close(): void {
    for (const name of this.changes_.keys()) this.teach_(name);
    this.database_?.close();
  }

  read(query: ListQuery): ListPage | undefined {
    this.teach_(query.list);
    const list = this.store_.find(query.list);
    if (!list) return undefined;
    const page = pageOf({ ...list, files: this.currentOf_(query.list, list.files) }, query);
    const deeds = this.deeds_.has(query.list) ? this.latestDeed_ : 0;
    return { ...page, state: `${this.store_.changeOf(query.list)}.${deeds}` };
  }

  known(list: string): KnownList {
    return { version: this.store_.versionOf(list), deeds: this.latestDeed_ };
  }

  /**
   * Keeps the answer to a listing command, whole and undecoded, and reads the page from it. Answers nothing when
   * a library's list has become another one since the service was asked: this answer may be the older.
   */
  save(query: ListQuery, answer: Uint8Array, known: KnownList): SavedList | undefined {
    const digest = createHash('sha1').update(answer).digest('hex');
    const isFolder = query.list.startsWith(FOLDER);
    const key = subjectOf(query.list);
    this.teach_(query.list);
    if (digest !== this.store_.versionOf(query.list)) {
      const isSaved = isFolder
        ? this.saveFolder_(query.list, answer, digest)
        : this.saveLibrary_(query.list, answer, digest, known);
      if (isSaved !== true) return isSaved;
    }
    this.forgetDeeds_(query.list, known.deeds);
    return {
      code: resultCodes.done,
      page: this.read(query) ?? emptyPage(),
      hasPath: !isFolder || this.paths_.find(key) !== undefined,
    };
  }

  folder(key: string): string | undefined {
    return this.paths_.find(key);
  }

  savePath(folders: PlainRecord[]): void {
    this.paths_.keep(folders);
  }

  add(space: string, folder: string, { dirs, files }: Items): void {
    const changes = this.changesOf_(folderList(space, folder));
    for (const dir of dirs) changes.set(String(dir.dir_key), { dirs: dir });
    for (const file of files) changes.set(String(file.file_id), { files: file });
  }

  /** The items carry their keys and that of the folder in which they lie. */
  remove(space: string, { dirs, files }: Items): void {
    this.takeOut_(space, { dirs, files });
    this.note_(space, files);
  }

  move(space: string, items: Items, destination: string): void {
    const place = { pdir_key: destination };
    const moved = {
      dirs: items.dirs.flatMap((dir) => this.known_(space, dir, 'dirs', dir.dir_key, place)),
      files: items.files.flatMap((file) => this.known_(space, file, 'files', file.file_id, place)),
    };
    this.takeOut_(space, items);
    this.add(space, destination, moved);
    this.note_(space, items.files, () => place);
  }

  /** The items carry their new names. */
  rename(space: string, { dirs, files }: Items): void {
    for (const dir of dirs) {
      const name = { dir_name: dir.dir_name };
      this.add(space, dir.pdir_key, {
        dirs: this.known_(space, dir, 'dirs', dir.dir_key, name),
        files: [],
      });
      this.paths_.forget([dir.dir_key]);
    }
    for (const file of files) {
      const name = { filename: file.filename };
      this.add(space, file.pdir_key, {
        dirs: [],
        files: this.known_(space, file, 'files', file.file_id, name),
      });
    }
    this.note_(space, files, ({ filename }) => ({ filename }));
  }

  /** Records whose names hold the text, letter case ignored. */
  search(space: string, kind: 'dirs' | 'files', text: string, count: number): string[] {
    const field = kind === 'dirs' ? 'dir_name' : 'filename';
    const wanted = text.toLowerCase();
    const found: string[] = [];
    for (const name of this.store_.names(folderList(space))) {
      this.teach_(name);
      const table = this.store_.find(name)![kind];
      for (const record of table.page(0, table.length)) {
        if (found.length >= count) return found;
        if ((JSON.parse(record)[field] ?? '').toLowerCase().includes(wanted)) found.push(record);
      }
    }
    return found;
  }

  private saveFolder_(list: string, answer: Uint8Array, digest: string): SavedList | true {
    const [listing] = decodeAnswer('DiskDirBatchList', answer).dir_list ?? [];
    const code = listing ? (listing.retcode ?? resultCodes.done) : resultCodes.folderGone;
    if (code !== resultCodes.done) {
      this.store_.forget(list);
      return { code, page: emptyPage(), hasPath: true };
    }
    const dirs = listing.dir_list ?? [];
    this.store_.replace(list, digest, dirs, listing.file_list ?? []);
    this.paths_.update(subjectOf(list), dirs);
    return true;
  }

  private saveLibrary_(
    list: string,
    answer: Uint8Array,
    digest: string,
    known: KnownList,
  ): true | undefined {
    if (this.store_.versionOf(list) !== known.version) return undefined;
    const told = decodeAnswer('LibNewPageListGet', answer);
    const items = told.FileItem_items ?? [];
    if (!told.only_changes) this.store_.replace(list, told.change_mark ?? digest, [], items);
    else {
      const changed = new Set([...(told.gone_ids ?? []), ...items.map((item) => item.file_id!)]);
      const edit = ({ dirs, files }: KeptList) => ({
        dirs,
        files: changed.size > 0 ? files.without(changed).with(items) : files,
      });
      this.store_.change(list, edit, told.change_mark);
    }
    return true;
  }

  private takeOut_(space: string, { dirs, files }: Items): void {
    const keys = [...dirs.map((dir) => dir.dir_key), ...files.map((file) => file.file_id)];
    const folders = new Set([...dirs, ...files].map((item) => folderList(space, item.pdir_key)));
    for (const name of folders) {
      const changes = this.changesOf_(name);
      for (const key of keys) changes.set(String(key), {});
    }
    this.paths_.forget(dirs.map((dir) => dir.dir_key));
  }

  /** Keeps for the libraries what was done to files. */
  private note_(
    space: string,
    files: PlainRecord[],
    fieldsOf?: (file: PlainRecord) => PlainRecord,
  ): void {
    const number = (this.latestDeed_ += 1);
    for (const name of this.store_.names(libraryList(space))) {
      const deeds = this.deeds_.get(name) ?? new Map<string, Deed>();
      this.deeds_.set(name, deeds);
      for (const file of files) {
        const key = String(file.file_id);
        const fields = fieldsOf && { ...deeds.get(key)?.fields, ...fieldsOf(file) };
        deeds.set(key, { number, fields });
      }
    }
  }

  private currentOf_(list: string, files: EntryTable): EntryTable {
    const deeds = this.deeds_.get(list);
    if (!deeds) return files;
    const latest = this.latestDeed_;
    const known = this.current_.get(files);
    if (known?.deeds === deeds && known.latest === latest) return known.files;
    const before = files.only(deeds);
    const changed = before.page(0, before.length).flatMap((text) => {
      const record = JSON.parse(text) as PlainRecord;
      const { fields } = deeds.get(String(record.file_id))!;
      return fields ? [{ ...record, ...fields }] : [];
    });
    const current = files.without(deeds).inMemory().with(changed);
    this.current_.set(files, { deeds, latest, files: current });
    return current;
  }

  private forgetDeeds_(list: string, until: number): void {
    const later = [...(this.deeds_.get(list) ?? [])].filter(([, { number }]) => number > until);
    if (later.length > 0) this.deeds_.set(list, new Map(later));
    else this.deeds_.delete(list);
  }

  /** The list learns what has changed in it. */
  private teach_(name: string): void {
    const changes = this.changes_.get(name);
    if (!changes) return;
    const edit = (table: EntryTable, kind: keyof Items) =>
      table.without(changes).with([...changes.values()].flatMap((change) => change[kind] ?? []));
    this.store_.change(name, (list) => ({
      dirs: edit(list.dirs, 'dirs'),
      files: edit(list.files, 'files'),
    }));
    this.changes_.delete(name);
  }

  private changesOf_(name: string): Map<string, Change> {
    const changes = this.changes_.get(name) ?? new Map<string, Change>();
    if (this.store_.has(name)) this.changes_.set(name, changes);
    return changes;
  }

  private known_(
    space: string,
    item: PlainRecord,
    kind: keyof Items,
    key: string,
    changes: PlainRecord,
  ): PlainRecord[] {
    const name = folderList(space, item.pdir_key);
    const changed = this.changes_.get(name)?.get(key);
    const record = changed ? changed[kind] : this.store_.find(name)?.[kind].find(key);
    return record ? [{ ...record, ...changes }] : [];
  }

  private use_(database: Database): void {
    this.database_ = database;
    this.store_ = new ListStore(database);
    this.changes_.clear();
    this.deeds_.clear();
    this.paths_ = new FolderPaths(database);
  }
}

/** One page over the folders and then the files, each in the order that the request names. */
function pageOf({ dirs, files }: KeptList, query: ListQuery): ListPage {
  const { request, suffixes } = query;
  const wanted = suffixes?.length ? files.withSuffix(suffixes) : files;
  const start = Math.max(0, request?.start ?? 0);
  const end = request ? start + (request.count ?? dirs.length - start) : Infinity;
  const order = orderOf(query);
  return {
    dirs: dirs.page(start, end, order),
    files: wanted.page(start - dirs.length, end - dirs.length, order),
    totals: { dirs: dirs.length, files: wanted.length },
  };
}

function emptyPage(): ListPage {
  return { dirs: [], files: [], totals: { dirs: 0, files: 0 }, state: '' };
}
