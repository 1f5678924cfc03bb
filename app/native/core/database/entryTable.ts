import type { PlainRecord } from '../records';
import { compareNames } from '@base/compareNames';

/** Which fields of a kind of records are its key, its name and its time of change. */
export interface EntryFields {
  key: string;
  name: string;
  changed: string;
}

export const dirFields: EntryFields = { key: 'dir_key', name: 'dir_name', changed: 'dir_mtime' };
export const fileFields: EntryFields = { key: 'file_id', name: 'filename', changed: 'file_mtime' };

/** Per entry a number by which lists are sorted; for keys and names their place in the order. */
export interface SortColumns {
  keys: Float64Array;
  names: Float64Array;
  changed: Float64Array;
  taken: Float64Array;
  sizes: Float64Array;
}

/** Where the JSON texts of the records lie. */
export interface RecordTexts {
  /** By the numbers that `add` answered, or by their places when the texts were first kept. */
  get(place: number): string;
  add(text: string): number;
}

export interface Entries {
  /** Per entry the place of its text. */
  readonly places: Uint32Array;
  readonly keyTexts: string[];
  readonly suffixes: string[];
  readonly columns: Readonly<SortColumns>;
}

export interface PageOrder {
  column: keyof SortColumns;
  ascending: boolean;
}

/** Places that are closer to each other leave no room for many more. */
const CLOSEST = 1e-7;

/**
 * The folders or the files of one list, ready to be paged in any order: what is slow about sorting,
 * the comparison of names, was done when the list came. Only the records of a page are ever read.
 */
export class EntryTable {
  private readonly orders_ = new Map<string, { by: PageOrder; order: Uint32Array }>();

  constructor(
    readonly entries: Entries,
    private readonly texts_: RecordTexts,
    private readonly fields_: EntryFields,
  ) {}

  static of(records: readonly PlainRecord[], texts: RecordTexts, fields: EntryFields): EntryTable {
    const keyTexts = records.map((record) => String(record[fields.key] ?? ''));
    const names = records.map((record) => String(record[fields.name] ?? ''));
    const entries = {
      places: Uint32Array.from(records, (_, index) => index),
      keyTexts,
      suffixes: names.map(suffixOf),
      columns: {
        keys: placesInOrder(keyTexts, compareTexts),
        names: placesInOrder(names, compareNames),
        changed: Float64Array.from(records, (record) => changedOf(record, fields)),
        taken: Float64Array.from(records, takenOf),
        sizes: Float64Array.from(records, sizeOf),
      },
    };
    return new EntryTable(entries, texts, fields);
  }

  get length(): number {
    return this.entries.places.length;
  }

  /** JSON texts of records; equal ones in the order of their keys, without an order as they came. */
  page(start: number, end: number, order?: PageOrder): string[] {
    const indexes = order && this.order_(order);
    const page: string[] = [];
    for (let index = Math.max(0, start); index < Math.min(this.length, end); index += 1) {
      page.push(this.textAt_(indexes ? indexes[index] : index));
    }
    return page;
  }

  find(key: string): PlainRecord | undefined {
    const index = this.entries.keyTexts.indexOf(key);
    return index < 0 ? undefined : this.recordAt_(index);
  }

  withSuffix(suffixes: readonly string[]): EntryTable {
    const wanted = new Set(suffixes);
    return this.filter_((index) => wanted.has(this.entries.suffixes[index]));
  }

  without(keys: Pick<ReadonlySet<string>, 'has'>): EntryTable {
    return this.filter_((index) => !keys.has(this.entries.keyTexts[index]));
  }

  only(keys: Pick<ReadonlySet<string>, 'has'>): EntryTable {
    return this.filter_((index) => keys.has(this.entries.keyTexts[index]));
  }

  /** The same, but what is added to it stays in memory. */
  inMemory(): EntryTable {
    const table = new EntryTable(this.entries, new PassingTexts(this.texts_), this.fields_);
    for (const [name, order] of this.orders_) table.orders_.set(name, order);
    return table;
  }

  /** With the records added, whose keys it doesn't hold. */
  with(records: readonly PlainRecord[]): EntryTable {
    if (records.length === 0) return this;
    const { fields_: fields } = this;
    const newKeys = records.map((record) => String(record[fields.key]));
    const newNames = records.map((record) => String(record[fields.name] ?? ''));
    const keys = this.placesFor_('keys', newKeys, fields.key, compareTexts);
    const nameOrder = this.placesFor_('names', newNames, fields.name, compareNames);
    if (!keys || !nameOrder) return this.evened_().with(records);
    const { places, keyTexts, suffixes, columns } = this.entries;
    const texts = records.map((record) => this.texts_.add(JSON.stringify(record)));
    const append = (column: Float64Array, values: readonly number[]) =>
      joined(new Float64Array(column.length + values.length), column, values);
    const entries = {
      places: joined(new Uint32Array(places.length + texts.length), places, texts),
      keyTexts: keyTexts.concat(newKeys),
      suffixes: suffixes.concat(newNames.map(suffixOf)),
      columns: {
        keys: append(columns.keys, keys),
        names: append(columns.names, nameOrder),
        changed: append(
          columns.changed,
          records.map((record) => changedOf(record, fields)),
        ),
        taken: append(columns.taken, records.map(takenOf)),
        sizes: append(columns.sizes, records.map(sizeOf)),
      },
    };
    const table = new EntryTable(entries, this.texts_, fields);
    for (const [name, { by, order }] of this.orders_) {
      table.orders_.set(name, { by, order: table.merged_(order, by) });
    }
    return table;
  }

  private filter_(isWanted: (index: number) => boolean): EntryTable {
    const { places, keyTexts, suffixes, columns } = this.entries;
    const newIndexes = new Int32Array(this.length).fill(-1);
    const indexes = new Uint32Array(this.length);
    let length = 0;
    for (let index = 0; index < newIndexes.length; index += 1) {
      if (!isWanted(index)) continue;
      indexes[length] = index;
      newIndexes[index] = length;
      length += 1;
    }
    if (length === this.length) return this;
    const kept = indexes.subarray(0, length);
    const pick = (column: Float64Array) => picked(column, kept, new Float64Array(length));
    const entries = {
      places: picked(places, kept, new Uint32Array(length)),
      keyTexts: picked(keyTexts, kept, new Array<string>(length)),
      suffixes: picked(suffixes, kept, new Array<string>(length)),
      columns: {
        keys: pick(columns.keys),
        names: pick(columns.names),
        changed: pick(columns.changed),
        taken: pick(columns.taken),
        sizes: pick(columns.sizes),
      },
    };
    const table = new EntryTable(entries, this.texts_, this.fields_);
    for (const [name, { by, order }] of this.orders_) {
      const left = new Uint32Array(length);
      let place = 0;
      for (const index of order) if (newIndexes[index] >= 0) left[place++] = newIndexes[index];
      table.orders_.set(name, { by, order: left });
    }
    return table;
  }

  /** The same with room again between all that differ. */
  private evened_(): EntryTable {
    const even = (column: 'keys' | 'names') => {
      const values = this.entries.columns[column];
      const order = this.order_({ column, ascending: true });
      const places = new Float64Array(this.length);
      order.forEach((index, place) => {
        const previous = order[place - 1];
        const isEqual = place > 0 && values[previous] === values[index];
        places[index] = isEqual ? places[previous] : place;
      });
      return places;
    };
    const columns = { ...this.entries.columns, keys: even('keys'), names: even('names') };
    return new EntryTable({ ...this.entries, columns }, this.texts_, this.fields_);
  }

  /**
   * For each text a number between those of its neighbours. After dozens of insertions at one spot there
   * may be no room left; then there are none.
   */
  private placesFor_(
    column: 'keys' | 'names',
    texts: readonly string[],
    field: string,
    compare: (left: string, right: string) => number,
  ): number[] | undefined {
    const order = this.order_({ column, ascending: true });
    const valueAt = (place: number) => this.entries.columns[column][order[place]];
    const textAt = (place: number) => String(this.recordAt_(order[place])[field] ?? '');
    const ranks = placesInOrder(texts, compare);
    const behind = texts.map((text) => firstPlace(order.length, (at) => compare(textAt(at), text)));
    let isCrowded = false;
    const found = texts.map((text, index) => {
      const place = behind[index];
      if (place < order.length && compare(textAt(place), text) === 0) return valueAt(place);
      // Many may come between the same two: they share the room there in their own order.
      const share = (ranks[index] + 1) / (texts.length + 1);
      const from = place > 0 ? valueAt(place - 1) : order.length > 0 ? valueAt(0) - 1 : 0;
      const to = place < order.length ? valueAt(place) : from + 1;
      const value = from + (to - from) * share;
      isCrowded ||= value - from < CLOSEST || to - value < CLOSEST;
      return value;
    });
    return isCrowded ? undefined : found;
  }

  private recordAt_(index: number): PlainRecord {
    return JSON.parse(this.textAt_(index)) as PlainRecord;
  }

  private textAt_(index: number): string {
    return this.texts_.get(this.entries.places[index]);
  }

  private order_(by: PageOrder): Uint32Array {
    const name = `${by.column} ${by.ascending}`;
    const known = this.orders_.get(name);
    if (known) return known.order;
    const order = this.entries.places.map((_, index) => index).sort(this.comparison_(by));
    this.orders_.set(name, { by, order });
    return order;
  }

  private comparison_({ column, ascending }: PageOrder): (left: number, right: number) => number {
    const { keys, [column]: values } = this.entries.columns;
    const direction = ascending ? 1 : -1;
    return (left, right) => (values[left] - values[right]) * direction || keys[left] - keys[right];
  }

  /** The order of all entries, given that of the first ones. */
  private merged_(order: Uint32Array, by: PageOrder): Uint32Array {
    const compare = this.comparison_(by);
    const added = Uint32Array.from(
      { length: this.length - order.length },
      (_, index) => order.length + index,
    ).sort(compare);
    const merged = new Uint32Array(this.length);
    let copied = 0;
    added.forEach((index, before) => {
      const place = firstPlace(order.length, (at) => compare(order[at], index));
      merged.set(order.subarray(copied, place), copied + before);
      merged[place + before] = index;
      copied = place;
    });
    merged.set(order.subarray(copied), copied + added.length);
    return merged;
  }
}

/** Places from this one on are not those of kept texts. */
const FIRST_PASSING = 2 ** 31;

class PassingTexts implements RecordTexts {
  private readonly added_: string[] = [];

  constructor(private readonly kept_: RecordTexts) {}

  get(place: number): string {
    return place < FIRST_PASSING ? this.kept_.get(place) : this.added_[place - FIRST_PASSING];
  }

  add(text: string): number {
    return FIRST_PASSING + this.added_.push(text) - 1;
  }
}

/** Plain loops: lists are long, and callbacks take ten times as long. */
function picked<Column extends { [index: number]: string | number }>(
  column: Column,
  indexes: Uint32Array,
  result: Column,
): Column {
  for (let at = 0; at < indexes.length; at += 1) result[at] = column[indexes[at]];
  return result;
}

function joined<Column extends Float64Array | Uint32Array>(
  all: Column,
  first: Column,
  others: readonly number[],
): Column {
  all.set(first);
  all.set(others, first.length);
  return all;
}

/** Numbers in the order of the texts; equal texts get equal numbers. */
function placesInOrder(
  texts: readonly string[],
  compare: (left: string, right: string) => number,
): Float64Array {
  const order = texts.map((_, index) => index).sort((a, b) => compare(texts[a], texts[b]));
  const places = new Float64Array(texts.length);
  order.forEach((index, place) => {
    const previous = order[place - 1];
    const isEqual = place > 0 && compare(texts[previous], texts[index]) === 0;
    places[index] = isEqual ? places[previous] : place;
  });
  return places;
}

/** The first place whose comparison isn't negative, in a list that it orders. */
function firstPlace(length: number, compareAt: (place: number) => number): number {
  let low = 0;
  let high = length;
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (compareAt(middle) < 0) low = middle + 1;
    else high = middle;
  }
  return low;
}

function compareTexts(left: string, right: string): number {
  return left < right ? -1 : left > right ? 1 : 0;
}

function changedOf(record: PlainRecord, fields: EntryFields): number {
  return Number(record[fields.changed]) || 0;
}

function takenOf(record: PlainRecord): number {
  return Number(record.ext_info?.take_time || record.file_ctime) || 0;
}

function sizeOf(record: PlainRecord): number {
  return Number(record.file_size) || 0;
}

/** The ending after the last dot, in small letters; none for names like ".profile" and "file.". */
function suffixOf(name: string): string {
  const dot = name.lastIndexOf('.');
  return dot > 0 ? name.slice(dot + 1).toLowerCase() : '';
}
