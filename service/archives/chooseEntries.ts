import { topFolderOf } from '../transfer/placedEntries';
import type { ArchiveEntry } from './listArchive';

/** An entry with its `names` below the folder into which it is unpacked. */
export interface ChosenEntry extends ArchiveEntry {
  /** Its place in the archive. */
  number: number;
}

/**
 * The entries that the keys name, folders with their content; without keys, all. What is named comes
 * to the top, and what lies in one folder of the top follows each other.
 */
export function chooseEntries(entries: ArchiveEntry[], keys?: string[]): ChosenEntry[] {
  const paths = keys && new Set(keys.map((key) => key.split('/').filter(Boolean).join('/')));
  const chosen = entries.flatMap((entry, number) => {
    const depth = paths ? depthOfChoice(entry.names, paths) : 0;
    const isTopItself = entry.kind === 'folder' && entry.names.length === 0;
    return depth < 0 || isTopItself ? [] : [{ ...entry, number, names: entry.names.slice(depth) }];
  });
  const tops = chosen.map(topFolderOf);
  const order = (a: number, b: number) => Number(tops[a] > tops[b]) - Number(tops[a] < tops[b]);
  return [...chosen.keys()].sort(order).map((index) => chosen[index]);
}

function depthOfChoice(names: string[], paths: Set<string>): number {
  let path = '';
  return names.findIndex((name) => paths.has((path = path ? `${path}/${name}` : name)));
}
