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
    return list && pageOf(list, query);
  }

  /** Keeps the answer to a listing command, whole and undecoded, and reads the page from it. */
  save(query: ListQuery, answer: Uint8Array): SavedList {
    const digest = createHash('sha1').update(answer).digest('hex');
    const isFolder = query.list.startsWith(FOLDER);
    const key = subjectOf(query.list);
    this.teach_(query.list);
    if (digest !== this.store_.digestOf(query.list)) {
      const { code, dirs, files } = isFolder ? readFolder(answer) : readLibrary(answer);
      if (code !== resultCodes.done) {
        this.store_.forget(query.list);
        return { code, page: emptyPage(), hasPath: true };
      }
      this.store_.replace(query.list, digest, dirs, files);
      if (isFolder) this.paths_.update(key, dirs);
    }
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
    const keys = [...dirs.map((dir) => dir.dir_key), ...files.map((file) => file.file_id)];
    const folders = new Set([...dirs, ...files].map((item) => folderList(space, item.pdir_key)));
    for (const name of [...folders, ...this.store_.names(libraryList(space))]) {
      const changes = this.changesOf_(name);
      for (const key of keys) changes.set(String(key), {});
    }
    this.paths_.forget(dirs.map((dir) => dir.dir_key));
  }

  move(space: string, items: Items, destination: string): void {
    const place = { pdir_key: destination };
    const moved = {
      dirs: items.dirs.flatMap((dir) => this.known_(space, dir, 'dirs', dir.dir_key, place)),
      files: items.files.flatMap((file) => this.known_(space, file, 'files', file.file_id, place)),
    };
    this.remove(space, items);
    this.add(space, destination, moved);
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

function readFolder(answer: Uint8Array): Items & { code: number } {
  const [listing] = decodeAnswer('DiskDirBatchList', answer).dir_list ?? [];
  const code = listing ? (listing.retcode ?? resultCodes.done) : resultCodes.folderGone;
  return { code, dirs: listing?.dir_list ?? [], files: listing?.file_list ?? [] };
}

function readLibrary(answer: Uint8Array): Items & { code: number } {
  const files = decodeAnswer('LibNewPageListGet', answer).FileItem_items ?? [];
  return { code: resultCodes.done, dirs: [], files };
}

function emptyPage(): ListPage {
  return { dirs: [], files: [], totals: { dirs: 0, files: 0 } };
}
