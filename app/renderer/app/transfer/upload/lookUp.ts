import type { LocalFileRecord } from '@bridge';
import { bridge } from '@shared/bridge';
import { failureText } from '@shared/base/failureText';

export interface FolderContent {
  files: LocalFileRecord[];
  /** Every folder below, from the name of the one that was looked up on, with "/" between names. */
  dirs: string[];
}

export function lookUpFiles(paths: string[]): Promise<LocalFileRecord[]> {
  return new Promise((resolve, reject) => {
    bridge().fs.selectDndFile(paths, (error, files) => {
      if (error) reject(new Error(failureText(error)));
      else resolve(JSON.parse(files) as LocalFileRecord[]);
    });
  });
}

export function lookUpFolder(path: string): Promise<FolderContent> {
  return new Promise((resolve, reject) => {
    bridge().fs.selectDndDirectory(path, (error, files, dirs) => {
      if (error) return reject(new Error(failureText(error)));
      resolve(folderContent(JSON.parse(files) as LocalFileRecord[], JSON.parse(dirs) as string[]));
    });
  });
}

export function folderContent(files: LocalFileRecord[], dirs: string[]): FolderContent {
  const isWindows = bridge().platform === 'win32';
  return { files, dirs: isWindows ? dirs.map((path) => path.replaceAll('\\', '/')) : dirs };
}

/** Tells folders from all else. A path that can't be examined is left out. */
export async function sortPaths(paths: string[]): Promise<{ folders: string[]; files: string[] }> {
  const kinds = await bridge().fs.pathKinds(paths);
  return {
    folders: paths.filter((_, index) => kinds[index] === 'folder'),
    files: paths.filter((_, index) => kinds[index] === 'file'),
  };
}
