/*
 * Turns a drop into upload nodes. `readDrop` sorts the dropped things into folders and loose files
 * while the event lasts, then reads both kinds at the same time and reports once. Folders are
 * walked recursively through the entries API; the sizes travel back up as return values, and the
 * top node receives the sum.
 */
import { constants } from '@shared/base/constants';
import { uploadConfig } from '../uploadConfig';
import type { UploadFileNode } from '../uploadFileNode';
import { fileNodeOf, inner, innerFolderNode, isRealFile, topFolderNode } from './nodes';

/** Ends in exactly one call of `afterDnd` or `handleDndFail`. */
export function readDrop({ files, items }: DataTransfer): void {
  // The items can be asked only while the drop's event lasts. Those of other kinds have no file.
  const fileItems = [...items].filter(({ kind }) => kind === 'file');
  // The nth file is matched with the nth item of kind "file", so other kinds must be filtered out
  // first or the pairs would shift.
  const entries = [...files].map((_, index) => fileItems[index]?.webkitGetAsEntry());
  const folders = entries.filter(isFolder);
  // A file without an entry counts as loose.
  const loose = [...files].filter((_, index) => !isFolder(entries[index]));
  uploadConfig.beforeDnd?.(folders, loose);
  // One failed reading rejects the whole drop, so no half-read folder is reported. The two
  // handlers stand in one `then`, so an error thrown by `afterDnd` goes to the console and doesn't
  // call `handleDndFail` as well.
  Promise.all([Promise.all(folders.map(readFolder)), readDroppedFiles(loose)])
    .then(
      ([folderNodes, fileNodes]) => uploadConfig.afterDnd?.(folderNodes, fileNodes),
      (error: unknown) => uploadConfig.handleDndFail?.(error),
    )
    .catch(console.error);
}

async function readFolder(entry: FileSystemDirectoryEntry): Promise<UploadFileNode> {
  const node = topFolderNode(entry.name);
  node.setTotalSize(await walkDroppedFolder(node, entry));
  return node;
}

/** Fills the node, folders first, and gives the bytes of all files below it. */
async function walkDroppedFolder(
  node: UploadFileNode,
  folder: FileSystemDirectoryEntry,
): Promise<number> {
  // A `fullPath` of "/a/b" and the name "x.txt" give "a/b/x.txt".
  const pathOf = (name: string) => `${folder.fullPath.replace(/^\/|\/$/g, '')}/${name}`;
  const entries = await entriesOf(folder);
  // The subfolders are added before anything below them is awaited, which keeps them in the order
  // of the entries and ahead of the files.
  const walks = entries.filter(isFolder).map((entry) => {
    const kid = innerFolderNode(entry.name, pathOf(entry.name));
    node.addNode(kid);
    return walkDroppedFolder(kid, entry);
  });
  const [sizes, found] = await Promise.all([
    Promise.all(walks),
    Promise.all(entries.filter((entry) => entry.isFile).map(fileOf)),
  ]);
  const files = found.filter(isRealFile);
  node.addNodes(
    files.map((file) => fileNodeOf(file, { ...inner, relative_path: pathOf(file.name) })),
  );
  return [...sizes, ...files.map(({ size }) => size)].reduce((sum, size) => sum + size, 0);
}

/**
 * The browser may give the entries in batches, and an empty batch marks the end. The same reader
 * must be asked again, as a new one would begin from the start.
 */
async function entriesOf(folder: FileSystemDirectoryEntry): Promise<FileSystemEntry[]> {
  const reader = folder.createReader();
  const entries: FileSystemEntry[] = [];
  for (;;) {
    const batch = await new Promise<FileSystemEntry[]>((resolve, reject) =>
      reader.readEntries(resolve, reject),
    );
    if (batch.length === 0) return entries;
    entries.push(...batch);
  }
}

function fileOf(entry: FileSystemEntry): Promise<File> {
  return new Promise((resolve, reject) => (entry as FileSystemFileEntry).file(resolve, reject));
}

/** One browser gives a folder as a file without a type, which only a reading tells apart. */
async function readDroppedFiles(dropped: File[]): Promise<UploadFileNode[]> {
  const files = dropped.filter(isRealFile);
  const doubtful = constants.BROWSER_NAME === 'safari' ? files.filter(({ type }) => !type) : [];
  await Promise.all(doubtful.map((file) => file.slice(0, 8).arrayBuffer())).catch(() => {
    throw new Error('您的浏览器暂时不支持文件夹上传');
  });
  // The empty options keep `tempcreate` off loose files, unlike those from a dialog.
  return files.map((file) => fileNodeOf(file, {}));
}

function isFolder(entry: FileSystemEntry | null | undefined): entry is FileSystemDirectoryEntry {
  return Boolean(entry?.isDirectory);
}
