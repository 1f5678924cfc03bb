/*
 * Builds the nodes for files and folders, for the dialogs as well as for drops. `buildFolderTree`
 * goes through a flat list once and creates folders as paths mention them, while a drop walks its
 * folders itself and uses the single makers. Keys are made from the relative path where one is
 * given, otherwise from the bare name.
 */
import { UploadFileNode, type UploadNodeOptions } from '../uploadFileNode';

/**
 * The options come last and so win over the values taken from the file. Passing an empty object
 * also drops the default `tempcreate`.
 */
export function fileNodeOf(file: File, options: UploadNodeOptions = { tempcreate: true }) {
  const node = new UploadFileNode({
    file_id: `__upload_file__${options.relative_path ?? file.name}`,
    filename: file.name,
    file_size: file.size,
    file_mtime: file.lastModified,
    ...options,
  });
  node.setRawFile(file);
  return node;
}

export function topFolderNode(dir_name: string): UploadFileNode {
  return new UploadFileNode({ dir_key: '__upload_dir__', dir_name, tempcreate: true });
}

export function innerFolderNode(dir_name: string, relative_path?: string): UploadFileNode {
  const dir_key = `__upload_dir__${relative_path ?? dir_name}`;
  return new UploadFileNode({ dir_key, dir_name, relative_path, ...inner });
}

export const inner = { tempcreate: true, is_sub_file: true };

/**
 * An empty file is kept as long as it has a name.
 */
export function isRealFile({ name, size }: File): boolean {
  return Boolean(name || size) && name !== '.' && name !== '..';
}

/** The chosen folder with all below it, from the flat list that a folder chooser gives. */
export function buildFolderTree(files: File[]): UploadFileNode[] {
  let top: UploadFileNode | undefined;
  for (const file of files.filter(isRealFile)) {
    // The browser writes a "\" of the name as one more "/".
    const folders = file.webkitRelativePath.slice(0, -file.name.length - 1);
    // For "a/b/c/x.txt" the top is "a" and `below` is b and c, which makes the level 3.
    const [topName = '', ...below] = folders.split('/');
    top ??= topFolderNode(topName);
    // Each step finds or creates one folder, and the last one takes the file.
    below.reduce(folderIn, top).addNode(fileNodeOf(file, inner));
    // The total and the level are kept on the top node alone; inner folders get neither here.
    top.setTotalSize((top.getTotalSize() ?? 0) + file.size);
    top.setMaxLevel(Math.max(top.getMaxLevel() ?? 0, below.length + 1));
  }
  // A list without a real file gives no node at all.
  return top ? [top] : [];
}

function folderIn(parent: UploadFileNode, name: string): UploadFileNode {
  const known = parent.getKidDirs().find((folder) => folder.getName() === name);
  const folder = known ?? innerFolderNode(name);
  if (!known) parent.addNode(folder);
  return folder;
}
