import type { Database } from 'better-sqlite3';
import type { PlainRecord } from '../records';
import { dirFields, EntryTable, fileFields } from './entryTable';
import { KeptEntries } from './keptEntries';
import { KeptTexts } from './keptTexts';

const DIR = 0;
const FILE = 1;
const fieldsOf = [dirFields, fileFields];

/** So many lists stay open, ready to be paged on. */
const OPEN_LISTS = 6;

export interface KeptList {
  dirs: EntryTable;
  files: EntryTable;
}

/** The lists of the cache: folders under "folder:<key>", libraries under "library:<number>". */
export class ListStore {
  private readonly open_ = new Map<string, KeptList>();

  constructor(private readonly database_: Database) {}

  /** The digest of the service's answer; empty when the list was changed since, or isn't known. */
  digestOf(name: string): string {
    return (
      this.database_
        .prepare<[string], string>('SELECT digest FROM lists WHERE name = ?')
        .pluck()
        .get(name) ?? ''
    );
  }

  find(name: string): KeptList | undefined {
    const open = this.open_.get(name) ?? this.read_(name);
    if (open) this.keepOpen_(name, open);
    return open;
  }

  replace(name: string, digest: string, dirs: PlainRecord[], files: PlainRecord[]): KeptList {
    const list = this.database_.transaction(() => {
      const id = this.database_
        .prepare<[string, string], number>(
          `INSERT INTO lists (name, digest) VALUES (?, ?)
           ON CONFLICT (name) DO UPDATE SET digest = excluded.digest RETURNING id`,
        )
        .pluck()
        .get(name, digest)!;
      return { dirs: this.keepAll_(id, DIR, dirs), files: this.keepAll_(id, FILE, files) };
    })();
    this.keepOpen_(name, list);
    return list;
  }

  /** Changes a list that is known; the next answer of the service counts as a new one. */
  change(name: string, edit: (list: KeptList) => KeptList): void {
    this.database_.transaction(() => {
      const id = this.idOf_(name);
      const list = this.find(name);
      if (id === undefined || !list) return;
      const changed = edit(list);
      if (changed.dirs !== list.dirs)
        KeptEntries.keep(this.database_, id, DIR, changed.dirs.entries);
      if (changed.files !== list.files)
        KeptEntries.keep(this.database_, id, FILE, changed.files.entries);
      this.database_.prepare(`UPDATE lists SET digest = '' WHERE id = ?`).run(id);
      this.keepOpen_(name, changed);
    })();
  }

  forget(name: string): void {
    this.open_.delete(name);
    this.database_.prepare('DELETE FROM lists WHERE name = ?').run(name);
  }

  names(prefix: string): string[] {
    return this.database_
      .prepare<[string], string>(`SELECT name FROM lists WHERE name GLOB ? || '*'`)
      .pluck()
      .all(prefix);
  }

  private read_(name: string): KeptList | undefined {
    const id = this.idOf_(name);
    if (id === undefined) return undefined;
    return { dirs: this.readKind_(id, DIR), files: this.readKind_(id, FILE) };
  }

  private readKind_(list: number, kind: number): EntryTable {
    const entries = new KeptEntries(this.database_, list, kind);
    return new EntryTable(entries, new KeptTexts(this.database_, list, kind), fieldsOf[kind]);
  }

  private keepAll_(list: number, kind: number, records: PlainRecord[]): EntryTable {
    const texts = new KeptTexts(this.database_, list, kind);
    texts.replace(records.map((record) => JSON.stringify(record)));
    const table = EntryTable.of(records, texts, fieldsOf[kind]);
    KeptEntries.keep(this.database_, list, kind, table.entries);
    return table;
  }

  private idOf_(name: string): number | undefined {
    return this.database_
      .prepare<[string], number>('SELECT id FROM lists WHERE name = ?')
      .pluck()
      .get(name);
  }

  private keepOpen_(name: string, list: KeptList): void {
    this.open_.delete(name);
    this.open_.set(name, list);
    if (this.open_.size > OPEN_LISTS) this.open_.delete(this.open_.keys().next().value!);
  }
}
