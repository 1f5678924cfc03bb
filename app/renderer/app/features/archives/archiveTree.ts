import { compareNames } from '@base/compareNames';
import type { ArchiveList } from '@protocol';
import { FileNode } from '@shared/model/fileNode';

/** The archive as a folder without children. */
export function archiveRoot(archive: FileNode): FileNode {
  return new FileNode({
    dir_key: archive.getId(),
    pdir_key: archive.getPdirKey(),
    dir_name: archive.getName().replace(/\.[^.]*$/, ''),
  });
}

/** Puts the listed entries below the root. An entry's key is its path, by which it is unpacked. */
export function fillArchiveTree(root: FileNode, list: ArchiveList): void {
  const kids = new Map<FileNode, FileNode[]>([[root, []]]);
  const folders = new Map([['', root]]);

  function folderAt(steps: string[]): FileNode {
    const known = folders.get(steps.join('/'));
    if (known) return known;
    const above = steps.slice(0, -1);
    const folder = new FileNode({ dir_key: keyOf(above, steps.at(-1)), dir_name: steps.at(-1) });
    kids.get(folderAt(above))!.push(folder);
    kids.set(folder, []);
    folders.set(steps.join('/'), folder);
    return folder;
  }

  for (const { dir_path, dir_name } of list.dir_list ?? []) {
    folderAt([...stepsOf(dir_path), ...stepsOf(dir_name)]);
  }
  for (const { file_path, file_name, file_size = 0 } of list.file_list ?? []) {
    const steps = stepsOf(file_path);
    const file = new FileNode({ file_id: keyOf(steps, file_name), file_name, file_size });
    kids.get(folderAt(steps))!.push(file);
  }
  for (const [folder, nodes] of kids) {
    // Files come in order; folders that only paths tell of don't.
    const subfolders = nodes.filter((node) => node.isDir());
    subfolders.sort((a, b) => compareNames(a.getName(), b.getName()));
    folder.addNodes([...subfolders, ...nodes.filter((node) => !node.isDir())]);
  }
}

function stepsOf(path = ''): string[] {
  return path.split('/').filter(Boolean);
}

function keyOf(above: string[], name = ''): string {
  return `/${above.join('/')}/${name}`;
}
