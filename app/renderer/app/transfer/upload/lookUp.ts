import type { FolderPart, LocalFileRecord } from '@bridge';
import { bridge } from '@shared/bridge';
import { failureText } from '@shared/base/failureText';

/** Paths begin with the name of the folder that was looked up, and have "/" between names. */
export interface FolderContent {
  /** The folder's own, whole. */
  path: string;
  files: LocalFileRecord[];
  /** Every folder below. */
  dirs: string[];
  /** Those of them whose content is not known. */
  unreadable: string[];
  linksOut: number;
}

export type SortedPaths = Record<'folders' | 'files' | 'missing', string[]>;

/** So many paths travel in one call, so that neither the page nor the main process stands still. */
const PART_LENGTH = 500;

export function lookUpFiles(paths: string[]): Promise<LocalFileRecord[]> {
  return askInParts(paths, (part) => bridge().fs.fileLookup_(part));
}

export function lookUpFolder(path: string): Promise<FolderContent> {
  const content = emptyContent(path);
  return new Promise((resolve, reject) => {
    bridge().fs.selectDndDirectory(
      path,
      (error) => (error ? reject(new Error(failureText(error))) : resolve(content)),
      (part) => addPart(content, part),
    );
  });
}

/** The contents of the folders that the user picks; none when the dialog is cancelled. */
export function pickFolders(picked: (paths: string[]) => void): Promise<FolderContent[]> {
  let contents: FolderContent[] = [];
  return new Promise((resolve, reject) => {
    bridge().fs.selectDirectory(
      (error) => (error ? reject(new Error(failureText(error))) : resolve(contents)),
      (paths) => {
        contents = paths.map(emptyContent);
        picked(contents.map(({ path }) => path));
      },
      (part, index) => addPart(contents[index]!, part),
    );
  });
}

/** Folders alone are nothing to upload, unless there is no telling what they hold. */
export function mayHoldFiles({ files, unreadable }: FolderContent): boolean {
  return files.length + unreadable.length > 0;
}

/** Tells folders from files, and both from what can't be examined. */
export async function sortPaths(paths: string[]): Promise<SortedPaths> {
  const kinds = await askInParts(paths, (part) => bridge().fs.pathKinds(part));
  const pick = (kind: (typeof kinds)[number]) => paths.filter((_, index) => kinds[index] === kind);
  return { folders: pick('folder'), files: pick('file'), missing: pick('missing') };
}

async function askInParts<Answer>(paths: string[], ask: (part: string[]) => Promise<Answer[]>) {
  const answers: Answer[] = [];
  for (let start = 0; start < paths.length; start += PART_LENGTH) {
    answers.push(...(await ask(paths.slice(start, start + PART_LENGTH))));
  }
  return answers;
}

function emptyContent(path: string): FolderContent {
  const isWindows = bridge().platform === 'win32';
  return {
    path: isWindows ? path.replaceAll('\\', '/') : path,
    files: [],
    dirs: [],
    unreadable: [],
    linksOut: 0,
  };
}

function addPart(content: FolderContent, text: string): void {
  const part = JSON.parse(text) as FolderPart;
  content.files.push(...part.files);
  content.dirs.push(...part.folders);
  content.unreadable.push(...part.unreadable);
  content.linksOut += part.linksOut;
}
