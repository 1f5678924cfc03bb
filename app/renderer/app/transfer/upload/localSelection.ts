import type { LocalFileRecord } from '@bridge';
import type { Place } from '@core/place';
import { failureText } from '@shared/base/failureText';
import { bridge } from '@shared/bridge';
import type { FileNode } from '@shared/model/fileNode';
import { zvConfirm, zvLimit, zvToast } from '@shared/ui';
import { CANNOT_OPEN } from './fileHash';
import { buildFileList, buildFileTree } from './fileTree';
import type { LocalFileNode } from './localFileNode';
import {
  lookUpFiles,
  lookUpFolder,
  mayHoldFiles,
  pickFolders,
  sortPaths,
  type FolderContent,
  type SortedPaths,
} from './lookUp';
import type { UploadTask } from './treeTask';
import { uploadRegistry, type NativeOpenOptions } from './uploadRegistry';

const EMPTY_FOLDER = '选择上传的文件夹为空';

const hooks = () => uploadRegistry.hooks;
const showToast = (error: unknown) => zvToast.error(describe(error));
const showAlert = (error: unknown) =>
  zvConfirm.alert({ title: '提示', msg: '', desc: describe(error) });

export function selectFile(place: Place): void {
  bridge().fs.selectFile((error, text) => {
    if (error) return showAlert(error);
    const files = JSON.parse(text) as LocalFileRecord[];
    const paths = files.map(({ path }) => path);
    if (files.length > 0) hooks().afterSelect?.(paths, buildFileList(files), place);
  });
}

export function selectFolder(place: Place): void {
  const buildRoots = async (contents: FolderContent[]) => {
    const roots = (await Promise.all(contents.map(buildFileTree))).flat();
    if (contents.length > 0 && roots.length === 0) zvToast.error(EMPTY_FOLDER);
    tellOfLinks(contents);
    return roots;
  };
  const picked = (paths: string[]) => hooks().afterSelect?.(paths, roots, place);
  const roots: Promise<LocalFileNode[]> = pickFolders(picked).then(buildRoots, (error: unknown) => {
    zvToast.error(zvLimit(describe(error), 100));
    throw asFailure(error);
  });
  // Of what the dialog refuses there is no wish that could fail.
  roots.catch(() => {});
}

/**
 * What can't be read is left out, with a notice, or `setApart` where that is a folder; where all of it is needed,
 * nothing is answered then. Rejects when that leaves nothing: its disk may come back.
 */
export async function readItems(
  { folders, files }: Pick<SortedPaths, 'folders' | 'files'>,
  isWhole = false,
  setApart: (folder: string) => void = () => {},
): Promise<LocalFileNode[]> {
  const contents: FolderContent[] = [];
  const readFolder = async (path: string) => {
    const content = await lookUpFolder(path);
    contents.push(content);
    if (mayHoldFiles(content)) return buildFileTree(content);
    zvToast.error(EMPTY_FOLDER);
    return [];
  };
  const lookUps = await Promise.allSettled([
    ...folders.map(readFolder),
    (isWhole ? lookUpFiles(files) : lookUpRest(files)).then(buildFileList),
  ]);
  const failures = lookUps.filter((lookUp) => lookUp.status === 'rejected');
  if (isWhole && failures[0]) {
    showAlert(failures[0].reason);
    return [];
  }
  const items = lookUps.flatMap((lookUp) => (lookUp.status === 'fulfilled' ? lookUp.value : []));
  for (const [index, lookUp] of lookUps.entries()) {
    if (lookUp.status === 'fulfilled') continue;
    const folder = folders[index];
    if (folder && items.length > 0) setApart(folder);
    else zvToast.error(describe(lookUp.reason, folder));
  }
  tellOfLinks(contents);
  if (failures[0] && items.length === 0) throw asFailure(failures[0].reason);
  return items;
}

/** One that has gone since they were sorted doesn't cost the others. */
async function lookUpRest(files: string[]): Promise<LocalFileRecord[]> {
  return lookUpFiles(files).catch(async (error: unknown) => {
    const { files: rest } = await sortPaths(files);
    if (rest.length === files.length) throw error;
    showToast(error);
    return lookUpRest(rest);
  });
}

/** They may lead to anything on this computer, so the user is to choose what lies there. */
function tellOfLinks(contents: FolderContent[]): void {
  const count = contents.reduce((sum, { linksOut }) => sum + linksOut, 0);
  if (count > 0) zvToast.error(`${count}个链接指向文件夹之外，未上传`);
}

/** Sends a file back that was edited on this computer. Answers the queued tasks. */
export async function nativeOpenUpload(
  destDir: FileNode,
  paths: string[],
  options: NativeOpenOptions,
): Promise<UploadTask[]> {
  const nodes = await buildFileList(await lookUpFiles(paths));
  for (const node of nodes) node.setName(options.name ?? node.getName());
  return (await hooks().afterNativeOpen?.(destDir, [], nodes, options)) ?? [];
}

function describe(error: unknown, path?: string): string {
  const name = nameIn(failureText(error)) ?? path?.split(/[\\/]/).at(-1);
  const { msg = '' } = asFailure(error);
  return name ? `${zvLimit(name)}：${msg}` : msg;
}

/** For the list, which shows the name beside it. */
function asFailure(error: unknown) {
  const text = failureText(error);
  return { ret: 0, msg: nameIn(text) ? CANNOT_OPEN.msg : text };
}

/** The system's own errors are in English and end with a path. */
function nameIn(text: string): string | undefined {
  const path = /^E[A-Z]+: .*'(.+)'$/s.exec(text)?.[1];
  return path?.split(/[\\/]/).at(-1);
}
