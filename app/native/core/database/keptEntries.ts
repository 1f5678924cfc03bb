/*
 * Stores the columns of one list and kind as rows of the `columns` table and reads them back
 * lazily. The static `keep` writes number columns as raw bytes and text columns as JSON. On the
 * way back each getter goes through `once_`, which remembers the result, to `value_`, which
 * fetches the row. A column once read therefore doesn't show what is written to its row later.
 */
import type { Database } from 'better-sqlite3';
import type { Entries, SortColumns } from './entryTable';
import { DamagedCache } from './schema';

const sortColumns = ['keys', 'names', 'changed', 'taken', 'sizes'] as const;

/** The entries of one list and kind in the database; a column is read when it is first needed. */
export class KeptEntries implements Entries {
  readonly columns: SortColumns;
  private readonly read_ = new Map<string, unknown>();

  constructor(
    private readonly database_: Database,
    private readonly list_: number,
    private readonly kind_: number,
  ) {
    // Properties defined this way aren't enumerable, so listing the entries of `columns` would
    // find nothing; `keep` has to fetch each column by its name.
    this.columns = Object.defineProperties(
      {},
      Object.fromEntries(
        sortColumns.map((name) => [
          name,
          { get: () => this.once_(name, () => this.floats_(name)) },
        ]),
      ),
    ) as SortColumns;
  }

  get places(): Uint32Array {
    return this.once_('places', () => new Uint32Array(this.bytes_('places')));
  }

  get keyTexts(): string[] {
    return this.once_('keyTexts', () => this.texts_('keyTexts'));
  }

  get suffixes(): string[] {
    return this.once_('suffixes', () => this.texts_('suffixes'));
  }

  static keep(database: Database, list: number, kind: number, entries: Entries): void {
    const keep = database.prepare(
      'INSERT OR REPLACE INTO columns (list, kind, name, entries) VALUES (?, ?, ?, ?)',
    );
    const { places, keyTexts, suffixes, columns } = entries;
    for (const [name, values] of Object.entries({
      places,
      ...Object.fromEntries(sortColumns.map((column) => [column, columns[column]])),
    })) {
      // The array may view only a part of its buffer. Without offset and length the bytes around
      // it would be stored too.
      const { buffer, byteOffset, byteLength } = values as Uint32Array | Float64Array;
      keep.run(list, kind, name, Buffer.from(buffer, byteOffset, byteLength));
    }
    keep.run(list, kind, 'keyTexts', JSON.stringify(keyTexts));
    keep.run(list, kind, 'suffixes', JSON.stringify(suffixes));
  }

  private once_<Value>(name: string, read: () => Value): Value {
    if (!this.read_.has(name)) this.read_.set(name, read());
    return this.read_.get(name) as Value;
  }

  private floats_(name: string): Float64Array {
    return new Float64Array(this.bytes_(name));
  }

  private texts_(name: string): string[] {
    return JSON.parse(this.value_(name) as string) as string[];
  }

  /** A copy that begins where numbers may begin. */
  private bytes_(name: string): ArrayBuffer {
    // A Buffer may sit anywhere in a larger shared buffer. The new array's buffer starts at 0 and
    // holds just the blob, so 24 bytes give three floats.
    return Uint8Array.from(this.value_(name) as Buffer).buffer;
  }

  private value_(name: string): unknown {
    const value = this.database_
      .prepare('SELECT entries FROM columns WHERE list = ? AND kind = ? AND name = ?')
      .pluck()
      .get(this.list_, this.kind_, name);
    // `keep` writes a row for each column even when there are no entries, so a missing row means
    // damage, not an empty list.
    if (value === undefined) throw new DamagedCache(`The cache holds no ${name}`);
    return value;
  }
}
