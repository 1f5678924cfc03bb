import type { JsonEnvelope, ListingRecord } from '@bridge';
import type { NativeRecord, PlainRecord } from '@native/api/core';

/** A listing with the engine's own records. */
export type NativeListing = ListingRecord<NativeRecord, NativeRecord>;

export function listingRecord<Item>(
  dirKey: string,
  dirs: Item[],
  files: Item[],
  finished: boolean,
  totals = { dirs: dirs.length, files: files.length },
): ListingRecord<Item, Item> {
  return {
    dir_key: dirKey,
    total_dir_count: totals.dirs,
    total_file_count: totals.files,
    dir_list: dirs,
    file_list: files,
    total_space: 0,
    finish_flag: finished,
    hide_dir_count: 0,
    hide_file_count: 0,
  };
}

export function plain(items: readonly NativeRecord[]): PlainRecord[] {
  return items.map((item) => item.toJsObject());
}

/** As `envelope`, for whole folders: their records are texts already and stay so. */
export function listingEnvelope({
  dir_list,
  file_list,
  ...listing
}: NativeListing): JsonEnvelope<ListingRecord> {
  const texts = (items: NativeRecord[]) => items.map((item) => item.toJsonText()).join(',');
  const start = JSON.stringify(listing).slice(0, -1);
  const str = `${start},"dir_list":[${texts(dir_list)}],"file_list":[${texts(file_list)}]}`;
  return { str, needParse: true };
}

/** Large answers cross to the window as one text. */
export function envelope<Value>(value: Value): JsonEnvelope<Value> {
  return { str: JSON.stringify(value), needParse: true };
}
