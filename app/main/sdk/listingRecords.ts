import type { JsonEnvelope, ServiceRecord } from '@bridge/records';
import type { NativeRecord } from '@native/sdk/core';

/** A folder's content, as the service lays it out. */
export interface ListingRecord<Item = ServiceRecord> {
  dir_key: string;
  total_dir_count: number;
  total_file_count: number;
  dir_list: Item[];
  file_list: Item[];
  total_space: number;
  finish_flag: boolean;
  hide_dir_count: number;
  hide_file_count: number;
}

export function listingRecord<Item>(
  dirKey: string,
  dirs: Item[],
  files: Item[],
  finished: boolean,
  totals = { dirs: dirs.length, files: files.length },
): ListingRecord<Item> {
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

export function plain(items: readonly NativeRecord[]): ServiceRecord[] {
  return items.map((item) => item.toJsObject());
}

/** As `envelope`, for whole folders: their records are texts already and stay so. */
export function listingEnvelope({
  dir_list,
  file_list,
  ...listing
}: ListingRecord<NativeRecord>): JsonEnvelope {
  const texts = (items: NativeRecord[]) => items.map((item) => item.toJsonText()).join(',');
  const start = JSON.stringify(listing).slice(0, -1);
  const str = `${start},"dir_list":[${texts(dir_list)}],"file_list":[${texts(file_list)}]}`;
  return { str, needParse: true };
}

/** Large answers cross to the window as one text. */
export function envelope(value: unknown): JsonEnvelope {
  return { str: JSON.stringify(value), needParse: true };
}
