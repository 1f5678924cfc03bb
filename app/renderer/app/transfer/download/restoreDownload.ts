import { TaskState } from '../tasks';
import { parseRecord } from './downloadRecord';
import { FileTask } from './fileTask';
import { TreeTask, type DownloadTask } from './treeTask';

/** Nothing for a damaged record. A folder with a damaged child is listed anew, so that none is lost. */
export function restoreDownload(
  record: unknown,
  isPaused = false,
  wish?: string,
): DownloadTask | undefined {
  const parsed = parseRecord(record, isPaused, wish);
  if (!parsed) return undefined;
  const { options, progress, subTasks } = parsed;
  if (!options.fileNode.isDir()) return new FileTask(options, progress);
  const folder = new TreeTask(options, progress);
  const children = subTasks?.map((child) =>
    restoreDownload(
      child,
      isPaused || progress.state === TaskState.PAUSE,
      wish ?? folder.uniqueId_,
    ),
  );
  if (children?.every((child) => child !== undefined)) folder.restoreSubTasks(children);
  return folder;
}
