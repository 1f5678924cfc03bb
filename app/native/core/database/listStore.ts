import type { Database } from 'better-sqlite3';
import type { PlainRecord } from '../records';
import { dirFields, EntryTable, fileFields, type RecordTexts } from './entryTable';
import { KeptEntries } from './keptEntries';
import { KeptTexts } from './keptTexts';

const DIR = 0;
const FILE = 1;
const fieldsOf = [dirFields, fileFields];

/** So many lists stay open, ready to be paged on. */
const OPEN_LISTS = 6;

let changes = 0;

export interface KeptList {
  dirs: EntryTable;
  files: EntryTable;
}

/** The lists of the cache: folders under "folder:<key>", libraries under "library:<number>". */
export class ListStore {
  private readonly open_ = new Map<string, KeptList>();
  private unsaved_: (() => void) | undefined;
  /** The change that made each list what it is. */
  private readonly changed_ = new Map<string, number>();

  constructor(private readonly database_: Database) {}

  /**
   * The digest of the service's answer, or the mark that came with it; empty when the list was changed since, or
   * isn't known.
   */
  versionOf(name: string): string {
    return (
      this.database_
        .prepare<[string], string>('SELECT digest FROM lists WHERE name = ?')
        .pluck()
        .get(name) ?? ''
    );
  }

  /** Another one whenever the list has changed, as long as the client runs. */
  changeOf(name: string): number {
    return this.changed_.get(name) ?? 0;
  }

  has(name: string): boolean {
    return this.idOf_(name) !== undefined;
  }

  find(name: string): KeptList | undefined {
    const open = this.open_.get(name) ?? this.read_(name);
    if (open) this.keepOpen_(name, open);
    return open;
  }

  /** Can be read at once; `flush` puts it into the database. */
  replace(name: string, version: string, dirs: PlainRecord[], files: PlainRecord[]): void {
    const list = {
      dirs: EntryTable.of(dirs, new UnsavedTexts(dirs), dirFields),
      files: EntryTable.of(files, new UnsavedTexts(files), fileFields),
    };
    this.flush();
    this.changed_.set(name, (changes += 1));
    this.keepOpen_(name, list);
    this.unsaved_ = () => this.save_(name, version, list);
  }

  flush(): void {
    const save = this.unsaved_;
    this.unsaved_ = undefined;
    save?.();
  }

  /**
   * Changes a list that is known, as `replace` does. Without a version the next answer of the service counts as
   * a new one.
   */
  change(name: string, edit: (list: KeptList) => KeptList, version = ''): void {
    this.flush();
    const id = this.idOf_(name);
    const list = this.find(name);
    if (id === undefined || !list) return;
    const changed = this.database_.transaction(() => edit(list))();
    const kinds = [changed.dirs !== list.dirs, changed.files !== list.files];
    if (!version && !kinds.includes(true)) return;
    if (kinds.includes(true)) this.changed_.set(name, (changes += 1));
    this.keepOpen_(name, changed);
    this.unsaved_ = this.database_.transaction(() => {
      if (kinds[DIR]) KeptEntries.keep(this.database_, id, DIR, changed.dirs.entries);
      if (kinds[FILE]) KeptEntries.keep(this.database_, id, FILE, changed.files.entries);
      this.database_.prepare('UPDATE lists SET digest = ? WHERE id = ?').run(version, id);
    });
  }

  forget(name: string): void {
    this.flush();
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

  private save_(name: string, version: string, list: KeptList): void {
    const id = this.database_.transaction(() => {
      const row = this.database_
        .prepare<[string, string], number>(
          `INSERT INTO lists (name, digest) VALUES (?, ?)
           ON CONFLICT (name) DO UPDATE SET digest = excluded.digest RETURNING id`,
        )
        .pluck()
        .get(name, version)!;
      this.saveKind_(row, DIR, list.dirs);
      this.saveKind_(row, FILE, list.files);
      return row;
    })();
    const kept = (kind: number, { entries }: EntryTable) =>
      new EntryTable(entries, new KeptTexts(this.database_, id, kind), fieldsOf[kind]);
    this.keepOpen_(name, { dirs: kept(DIR, list.dirs), files: kept(FILE, list.files) });
  }

  private saveKind_(list: number, kind: number, table: EntryTable): void {
    new KeptTexts(this.database_, list, kind).replace(table.page(0, table.length));
    KeptEntries.keep(this.database_, list, kind, table.entries);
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

/** The texts of records that are not in the database yet. */
class UnsavedTexts implements RecordTexts {
  constructor(private readonly records_: PlainRecord[]) {}

  get(place: number): string {
    return JSON.stringify(this.records_[place]);
  }

  add(text: string): number {
    return this.records_.push(JSON.parse(text) as PlainRecord) - 1;
  }
}
