import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { MOST_COPIED_ITEMS } from '../commands/limits';
import { parcelOf, type Parcel } from '../readers/parcel';
import type { Archive } from './archiveProgram';
import { foldersOf, isPlaced, type Placed, type PlacedEntry } from '../transfer/placedEntries';
import { chooseEntries, type ChosenEntry } from './chooseEntries';
import { listArchive, type NoListing } from './listArchive';

/** All entries wait in the task's folder for `unpackFiles`; the service needs only the chosen ones. */
export const LISTING_FILE = 'listing';

export interface UnpackingPlan {
  /** What is to come into the drive. */
  safe: Parcel<PlacedEntry>;
  leavesSomeOut: boolean;
  /** The numbers of the files that are not there yet. */
  wanted: number[];
  /** What those and their folders take. */
  needs: { bytes: number; levels: number; items: number };
}

/** What it means to unpack the entries with these keys, of which some may be `placed` already. */
export async function planUnpacking(
  archive: Archive,
  folder: string,
  keys?: string[],
  placed?: Placed,
): Promise<UnpackingPlan | NoListing> {
  const entries = await listArchive(archive);
  if (!Array.isArray(entries)) return entries;
  await writeFile(join(folder, LISTING_FILE), JSON.stringify(entries));
  const chosen = chooseEntries(entries, keys);
  const safe = chosen.filter(({ kind }) => kind !== 'unsafe');
  const missing = safe.filter((_, index) => !isPlaced(placed, index));
  return {
    safe: parcelOf(safe.map(({ kind, names, number }) => ({ kind, names, number }))),
    leavesSomeOut: safe.length < chosen.length,
    wanted: missing.filter(({ kind }) => kind === 'file').map(({ number }) => number),
    needs: {
      bytes: missing.reduce((sum, { size }) => sum + size, 0),
      levels: missing.reduce((most, entry) => Math.max(most, foldersOf(entry).length), 0),
      items: countItems(missing),
    },
  };
}

/** With the folders that only paths tell of. It stops counting at too many. */
function countItems(entries: ChosenEntry[]): number {
  const paths = new Set<string>();
  for (const { names } of entries) {
    for (let end = names.length; end > 0 && paths.size <= MOST_COPIED_ITEMS; end--) {
      const path = names.slice(0, end).join('/');
      if (paths.has(path)) break;
      paths.add(path);
    }
  }
  return paths.size;
}
