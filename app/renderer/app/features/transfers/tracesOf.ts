import type { FileNode } from '@shared/model/fileNode';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { outlastOutage } from '@transfer/tasks';
import { isOfDrive, isOffline, type ListedTask, type WindowTask } from './listedTask';

/**
 * Which of the finished transfers name one of these items, or something below them. Where folders
 * have gone, the service says which ones the drive still has.
 */
export async function tracesOf(
  hidden: readonly FileNode[],
  tasks: readonly ListedTask[],
): Promise<WindowTask[]> {
  const finished = tasks.filter(
    (task): task is WindowTask => !isOffline(task) && task.isDone() && isOfDrive(task),
  );
  const folderOf = (task: WindowTask) => task.getFileNode!()!.getPdirKey();
  const folders = [...new Set(finished.map(folderOf))];
  const left = new Set(folders);
  if (folders.length > 0 && hidden.some((node) => node.isDir())) {
    const { dir_info_list = [] } = await outlastOutage(
      () => diskServices('PERSON').fetchDirInfo(folders, false),
      () => true,
    );
    const known = new Set(dir_info_list.map(({ dir_key }) => dir_key));
    for (const key of folders) if (!known.has(key)) left.delete(key);
  }
  const keys = new Set(hidden.map((node) => node.getId()));
  const places = new Set(hidden.map(placeOf));
  return finished.filter(
    (task) =>
      !left.has(folderOf(task)) ||
      keys.has(keyOf(task)) ||
      places.has(placeOf(task.getFileNode!()!)),
  );
}

/** By it an item is known that has been renamed or moved since. */
function keyOf(task: WindowTask): string {
  return task.getCloudId?.() ?? task.getFileNode!()!.getId();
}

/** The upload of a folder doesn't learn the key of what it made. */
function placeOf(node: FileNode): string {
  return `${node.getPdirKey()}/${node.getName()}`;
}
