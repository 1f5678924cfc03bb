/** One of many files and folders that come into the drive together. */
export interface PlacedEntry {
  kind: 'file' | 'folder' | 'unsafe';
  /** Its path below the folder into which they come. */
  names: string[];
  /** A file lies under it in the task's folder. */
  number: number;
}

/** Which of the entries are in the drive. */
export interface Placed {
  /** All before this one. */
  count: number;
  /** And these, of the round that is under way. */
  ahead: number[];
  /** The folder of the top that is being filled; its name in the drive may have got a number. */
  top?: { name: string; key: string };
  /** The key of the file that came last. */
  latest?: string;
}

export function isPlaced(placed: Placed | undefined, index: number): boolean {
  return placed !== undefined && (index < placed.count || placed.ahead.includes(index));
}

export function foldersOf({ kind, names }: PlacedEntry): string[] {
  return kind === 'folder' ? names : names.slice(0, -1);
}

/** Empty for a file at the top. */
export function topFolderOf(entry: PlacedEntry): string {
  return foldersOf(entry)[0] ?? '';
}
