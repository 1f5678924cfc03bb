import type { LocalFileRecord } from '@bridge';
import { LocalFileNode } from './localFileNode';

const UPLOAD_FILE = '__upload_file__';
const UPLOAD_TREE = '__upload_tree__';

export function buildFileList(files: readonly LocalFileRecord[]): LocalFileNode[] {
  return files.map((file) => fileNodeOf(file, file.lastModified));
}

/** The root of one chosen folder; none when that is empty. Paths begin with the folder's name. */
export function buildFileTree(
  files: readonly LocalFileRecord[],
  dirs: readonly string[],
): LocalFileNode[] {
  const [first] = files;
  const rootName = (first?.relativePath ?? dirs[0])?.split('/')[0];
  if (rootName === undefined) return [];
  const rootPath = first?.path.slice(0, rootName.length - first.relativePath.length);
  const root = folderNodeOf(UPLOAD_TREE, rootName, rootPath);
  root.__total_tasks = files.length + dirs.length;

  const chains = new Map([[rootName, [root]]]);
  /** The folder of this path and those above it, made if need be. */
  const chainOf = (path: string): LocalFileNode[] => {
    const known = chains.get(path);
    if (known) return known;
    const above = chainOf(parentOf(path) ?? rootName);
    const name = path.slice(path.lastIndexOf('/') + 1);
    const parentPath = above[0]!.getRawPath();
    const folder = folderNodeOf(UPLOAD_TREE + name, name, parentPath && `${parentPath}/${name}`);
    above[0]!.addNode(folder);
    chains.set(path, [folder, ...above]);
    return chainOf(path);
  };

  for (const file of files) {
    const chain = chainOf(parentOf(file.relativePath) ?? rootName);
    for (const folder of chain) folder.addSize(file.size);
    chain[0]!.addNode(fileNodeOf(file));
  }
  dirs.forEach(chainOf);
  return [root];
}

function parentOf(path: string): string | undefined {
  return path.includes('/') ? path.slice(0, path.lastIndexOf('/')) : undefined;
}

function fileNodeOf({ name, size, path, lastModified }: LocalFileRecord, modified?: number) {
  return new LocalFileNode({
    file_id: UPLOAD_FILE + name,
    filename: name,
    file_size: size,
    file_mtime: modified,
    tempcreate: true,
    _raw_file: { path, lastModified },
  });
}

function folderNodeOf(key: string, name: string, path: string | undefined): LocalFileNode {
  const raw = path ? { path } : undefined;
  return new LocalFileNode({ dir_key: key, dir_name: name, tempcreate: true, _raw_file: raw });
}
