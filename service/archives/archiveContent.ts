/*
 * Turns the entries of an archive into the separate lists of folders and files that previewers
 * show, each wrapped as a parcel. If `listArchive` gives no entries, its answer is passed on as it
 * is.
 */
import { compareNames } from '@base/compareNames';
import type { ArchiveList } from '@protocol';
import { parcelOf, type Parcel } from '../readers/parcel';
import type { Archive } from './archiveProgram';
import { listArchive, type ArchiveEntry, type NoListing } from './listArchive';

export type ArchiveContent = Required<ArchiveList>;
type Packed = { [List in keyof ArchiveContent]: Parcel<ArchiveContent[List][number]> };

/** What previewers show of an archive: its folders and files, each in the order of their names. */
export async function archiveContent(archive: Archive): Promise<Packed | NoListing> {
  const entries = await listArchive(archive);
  if (!Array.isArray(entries)) return entries;
  // Splits the names of an entry: `['d', 'e', 'f.txt']` becomes the path `/d/e` and the name
  // `f.txt`, and an entry at the top gets the path `/`. The archive's own root has no names and is
  // dropped, as it has no last one to show.
  const placed = (wanted: ArchiveEntry['kind']) =>
    entries
      .filter(({ kind, names }) => kind === wanted && names.length > 0)
      .map(({ names, size }) => ({
        path: `/${names.slice(0, -1).join('/')}`,
        name: names.at(-1)!,
        size,
      }))
      .sort((a, b) => compareNames(a.name, b.name));
  const folders = placed('folder').map(({ path, name }) => ({ dir_path: path, dir_name: name }));
  const files = placed('file').map(({ path, name, size }) => ({
    file_path: path,
    file_name: name,
    file_size: size,
  }));
  return { dir_list: parcelOf(folders), file_list: parcelOf(files) };
}
