import { bridge } from '@shared/bridge';

/** What tells one content of a local file from the next without reading it. */
export interface FileState {
  size: number;
  lastModified: number;
}

/** No file is ever in it. */
export const UNKNOWN_STATE: FileState = { size: -1, lastModified: 0 };

/** Nothing while there is no such file, as in the moment in which an editor puts another in its place. */
export async function stateOf(path: string): Promise<FileState | undefined> {
  try {
    const [file] = await bridge().fs.fileLookup_([path]);
    return file && { size: file.size, lastModified: file.lastModified };
  } catch {
    return undefined;
  }
}

export function isSameState(one: FileState, other: FileState): boolean {
  return one.size === other.size && one.lastModified === other.lastModified;
}
