/*
 * Turns looked-up local files into upload nodes, as a flat list or as one tree for a chosen
 * folder. The tree grows in a generator that yields after each file and each entry of `dirs`, so
 * the work can be split up. Folders are made from the relative paths when first needed.
 */
import type { LocalFileRecord } from '@bridge';
import { inSteps, mapInSteps, type Steps } from '@shared/base/inSteps';
import { LocalFileNode } from './localFileNode';
import type { FolderContent } from './lookUp';

const UPLOAD_FILE = '__upload_file__';
const UPLOAD_TREE = '__upload_tree__';

export function buildFileList(files: readonly LocalFileRecord[]): Promise<LocalFileNode[]> {
  return mapInSteps(files, fileNodeOf);
}

type Tree = Omit<FolderContent, 'linksOut'>;

/** The root of one chosen folder; none when that is empty. */
export function buildFileTree(content: Tree): Promise<LocalFileNode[]> {
  return inSteps(growTree(content));
}

function* growTree({ path: rootPath, files, dirs, unreadable }: Tree): Steps<LocalFileNode[]> {
  // The first segment names the root: 'a/b/c.txt' gives 'a'. The other paths must begin with it
  // too.
  const rootName = (files[0]?.relativePath ?? dirs[0])?.split('/')[0];
  if (rootName === undefined) return [];
  const root = folderNodeOf(UPLOAD_TREE, rootName, rootPath);
  root.__total_tasks = files.length + dirs.length;

  // A chain runs from the folder itself up to the root. It is found by path, as node keys hold
  // only the name: 'a/b/x' and 'a/c/x' share one.
  const chains = new Map([[rootName, [root]]]);
  /** The folder of this path and those above it, made if need be. */
  const chainOf = (path: string): LocalFileNode[] => {
    const known = chains.get(path);
    if (known) return known;
    // The recursion ends at the root, which is in the map from the start.
    const above = chainOf(parentOf(path) ?? rootName);
    const name = path.slice(path.lastIndexOf('/') + 1);
    const folder = folderNodeOf(UPLOAD_TREE + name, name, `${above[0]!.getRawPath()}/${name}`);
    above[0]!.addNode(folder);
    chains.set(path, [folder, ...above]);
    return chainOf(path);
  };

  for (const file of files) {
    const chain = chainOf(parentOf(file.relativePath) ?? rootName);
    // Sizes are totals: 5 bytes in 'a/b/c.txt' add 5 to both 'b' and 'a'.
    for (const folder of chain) folder.addSize(file.size);
    chain[0]!.addNode(fileNodeOf(file));
    yield;
  }
  for (const path of dirs) {
    chainOf(path);
    yield;
  }
  // Makes the folder first if no entry has led to it.
  for (const path of unreadable) chainOf(path)[0]!._unread = true;
  return [root];
}

function parentOf(path: string): string | undefined {
  return path.includes('/') ? path.slice(0, path.lastIndexOf('/')) : undefined;
}

function fileNodeOf({ name, size, path, lastModified }: LocalFileRecord): LocalFileNode {
  return new LocalFileNode({
    file_id: UPLOAD_FILE + name,
    filename: name,
    file_size: size,
    file_mtime: lastModified,
    tempcreate: true,
    _raw_file: { path, lastModified },
  });
}

function folderNodeOf(key: string, name: string, path: string): LocalFileNode {
  return new LocalFileNode({ dir_key: key, dir_name: name, tempcreate: true, _raw_file: { path } });
}
