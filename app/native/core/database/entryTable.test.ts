/*
 * Checks the entry table against a plain sort of the same records, for each column and direction,
 * both when built at once and after adding and removing. The sample mixes scripts, accents, cases,
 * numbers and an empty name, and repeats values so that ties occur.
 */
import { expect, it } from 'vitest';
import type { PlainRecord } from '../records';
import { compareNames } from '@base/compareNames';
import { EntryTable, fileFields, type PageOrder, type RecordTexts } from './entryTable';

/**
 * A text's place is its index in the array, which fits the places 0, 1, 2 and so on that the table
 * gives its first records.
 */
class Texts implements RecordTexts {
  private readonly texts: string[];

  constructor(records: PlainRecord[]) {
    this.texts = records.map((record) => JSON.stringify(record));
  }

  get(place: number): string {
    return this.texts[place];
  }

  add(text: string): number {
    return this.texts.push(text) - 1;
  }
}

const names = ['b10', 'B2', 'é', 'E', 'e', '文件2', '文件10', '安', '', 'a b', '.profile', 'z.TXT'];
/**
 * Twelve names and steps of 5 give each record its own key, out of step with its position: k0, k5,
 * k10, k3. Even records have no time taken and fall back on file_ctime.
 */
const records = names.map((filename, index) => ({
  file_id: `k${(index * 5) % names.length}`,
  filename,
  file_mtime: index % 3,
  file_size: index % 4,
  file_ctime: 50 + index,
  ext_info: { take_time: index % 2 ? 100 - index : 0 },
}));

const tableOf = (items: typeof records) => EntryTable.of(items, new Texts(items), fileFields);
const namesOf = (page: string[]) => page.map((text) => JSON.parse(text).filename);

const values: Record<
  keyof EntryTable['entries']['columns'],
  (left: never, right: never) => number
> = {
  keys: () => 0,
  names: (left: PlainRecord, right: PlainRecord) => compareNames(left.filename, right.filename),
  changed: (left: PlainRecord, right: PlainRecord) => left.file_mtime - right.file_mtime,
  sizes: (left: PlainRecord, right: PlainRecord) => left.file_size - right.file_size,
  taken: (left: PlainRecord, right: PlainRecord) =>
    (left.ext_info.take_time || left.file_ctime) - (right.ext_info.take_time || right.file_ctime),
};

/**
 * Keys descending is left out: the plain sort compares keys only to break ties, which it does
 * upwards in both directions.
 */
const orders = Object.keys(values)
  .flatMap((column) => [true, false].map((ascending) => ({ column, ascending }) as PageOrder))
  .filter(({ column, ascending }) => column !== 'keys' || ascending);

function plainlySorted(items: PlainRecord[], { column, ascending }: PageOrder): string[] {
  const compare = values[column] as (left: PlainRecord, right: PlainRecord) => number;
  const sorted = [...items].sort(
    (left, right) =>
      compare(left, right) * (ascending ? 1 : -1) || (left.file_id < right.file_id ? -1 : 1),
  );
  return sorted.map((item) => item.filename);
}

it.each(orders)('pages by $column, ascending $ascending, as a plain sort does', (order) => {
  const sorted = plainlySorted(records, order);
  const table = tableOf(records);
  expect(namesOf(table.page(0, 100, order))).toEqual(sorted);
  expect(namesOf(table.page(3, 7, order))).toEqual(sorted.slice(3, 7));
});

it.each(orders)('keeps the order by $column, ascending $ascending, while items change', (order) => {
  const renamed = { ...records[1], filename: 'B11', file_mtime: 9 };
  // The old record must go before the renamed one comes, since `with` expects keys that the table
  // doesn't hold yet.
  const table = tableOf(records.slice(0, 4))
    .with(records.slice(4))
    .without(new Set([records[0].file_id, renamed.file_id]))
    .with([renamed]);
  const expected = [renamed, ...records.slice(2)];
  expect(namesOf(table.page(0, 100, order))).toEqual(plainlySorted(expected, order));
});

it('knows endings in small letters, and none for names that only begin with a dot', () => {
  const table = tableOf(records);
  expect(namesOf(table.withSuffix(['txt', 'profile']).page(0, 9))).toEqual(['z.TXT']);
});

it('keeps names in order however often one comes between the same two', () => {
  const named = (filename: string) => ({ ...records[0], file_id: filename, filename });
  let table = tableOf([named('a'), named('b')]);
  const byName = { column: 'names', ascending: true } as const;
  const expected = ['a'];
  // Each name falls between the last one and "b", which halves the gap: 0.5, 0.25 and so on. The
  // 24th would come closer than 1e-7, so the places are spread anew, several times in 200 rounds.
  for (let number = 100; number < 300; number += 1) {
    table = table.with([named(`a${number}`)]);
    expected.push(`a${number}`);
    expect(namesOf(table.page(0, 999, byName))).toEqual([...expected, 'b']);
  }
});
