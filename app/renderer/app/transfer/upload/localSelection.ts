import type { LocalFileRecord } from '@bridge';
import type { Place } from '@core/place';
import { failureText } from '@shared/base/failureText';
import { shownName } from '@shared/base/shownName';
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
} from './lookUp';
import type { UploadTask } from './treeTask';
import { uploadRegistry, type Finished, type NativeOpenOptions } from './uploadRegistry';

const EMPTY_FOLDER = '选择上传的文件夹为空';

const hooks = () => uploadRegistry.hooks;
const showToast = (error: unknown) => zvToast.error(describe(error));
const showAlert = (error: unknown) =>
  zvConfirm.alert({ title: '提示', msg: '', desc: describe(error) });

export function selectFile(place: Place): void {
  bridge().fs.selectFile((error, text) => {
    if (error) return showAlert(error);
    const files = JSON.parse(text) as LocalFileRecord[];
    if (files.length === 0) return;
    hooks().beforeSelect?.([], files);
    void buildFileList(files).then((nodes) => hooks().afterSelect?.([], nodes, place));
  });
}

export function selectFolder(place: Place): void {
  const buildRoots = async (contents: FolderContent[]) => {
    const roots = (await Promise.all(contents.map(buildFileTree))).flat();
    if (contents.length > 0 && roots.length === 0) zvToast.error(EMPTY_FOLDER);
    return roots;
  };
  void pickFolders((paths) => hooks().beforeSelect?.(paths, []))
    .then(buildRoots, (error: unknown) => {
      zvToast.error(zvLimit(describe(error), 100));
      return [];
    })
    .then((roots) => hooks().afterSelect?.(roots, [], place));
}

/**
 * What was dropped or pasted in one go is one submission: one answer can hold for all names that are
 * taken, and one stops it all. What can't be read is left out, with a notice.
 */
export async function dndUpload(
  destDir: FileNode,
  { folders, files }: { folders: string[]; files: string[] },
  place: Place,
  done?: Finished,
): Promise<void> {
  const none = (error: unknown): LocalFileNode[] => {
    showToast(error);
    return [];
  };
  const [fileNodes, ...roots] = await Promise.all([
    lookUpFiles(files).then(buildFileList).catch(none),
    ...folders.map((path) => droppedFolder(path).catch(none)),
  ]);
  const dirNodes = roots.flat();
  if (dirNodes.length + fileNodes.length > 0)
    hooks().afterDnd?.(destDir, dirNodes, fileNodes, place, done);
}

async function droppedFolder(path: string): Promise<LocalFileNode[]> {
  const content = await lookUpFolder(path);
  if (!mayHoldFiles(content)) throw new Error(EMPTY_FOLDER);
  return buildFileTree(content);
}

/** Sends a file back that was edited on this computer. Answers the queued tasks. */
export async function nativeOpenUpload(
  destDir: FileNode,
  paths: string[],
  options: NativeOpenOptions,
): Promise<UploadTask[]> {
  const nodes = await buildFileList(await lookUpFiles(paths));
  for (const node of nodes) node.setName(options.name ?? node.getName());
  hooks().beforeNativeOpen?.();
  return (await hooks().afterNativeOpen?.(destDir, [], nodes, options)) ?? [];
}

/** Paths from the file manager. When one look-up fails, nothing of the request is uploaded. */
export async function buildShellSelectedPaths(paths: string[]): Promise<void> {
  const { folders, files } = await sortPaths(paths);
  const lookUps = await Promise.allSettled([plainFiles(files), ...folders.map(wholeFolder)]);
  const failed = lookUps.find((lookUp) => lookUp.status === 'rejected');
  if (failed) showAlert(failed.reason);
  const nodes = lookUps.flatMap((lookUp) => (lookUp.status === 'fulfilled' ? lookUp.value : []));
  hooks().afterShellSelectFiles?.(failed ? [] : nodes);
}

async function plainFiles(paths: string[]): Promise<LocalFileNode[]> {
  if (paths.length === 0) return [];
  const files = await lookUpFiles(paths);
  hooks().beforeSelect?.([], files);
  return buildFileList(files);
}

async function wholeFolder(path: string): Promise<LocalFileNode[]> {
  const content = await lookUpFolder(path);
  if (!mayHoldFiles(content)) return [];
  hooks().beforeSelect?.(content.files, []);
  return buildFileTree(content);
}

/** The system's own errors are in English and end with a path. */
function describe(error: unknown): string {
  const text = failureText(error);
  const path = /^E[A-Z]+: .*'(.+)'$/s.exec(text)?.[1];
  const name = path?.split(/[\\/]/).at(-1);
  return name ? `${zvLimit(shownName(name))}：${CANNOT_OPEN.msg}` : text;
}
