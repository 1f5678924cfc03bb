import { store } from '@core/store';
import { wayOn } from '@protocol/resultCodes';
import type { ErrorInfo, zvTask } from '@transfer/tasks';
import { isOffline, type ListedTask } from './listedTask';

type AnyTask = ListedTask | zvTask;

/** Of a folder that is still under way, too: the rest may take long, and be refused for the same reason. */
export function hasFailures(task: AnyTask): boolean {
  if (isOffline(task)) return task.isFail();
  return task.getFailedFileCount() + task.getFailedFolderCount() > 0;
}

/** Why it has failed. */
export function causeOf(task: AnyTask): ErrorInfo {
  return firstFailure(task).getErrorInfo();
}

/** What was refused for lack of space would have room by now, as far as the window has heard. */
export function wouldFit(task: AnyTask): boolean {
  const failed = firstFailure(task);
  const way = wayOn(failed.getErrorInfo().ret ?? 0);
  if (way !== 'recycleBin' && way !== 'teamRecycleBin') return false;
  // The service may not have heard how large its own download is.
  if (isOffline(failed) && !failed.getSize()) return false;
  return failed.getSize() <= spaceLeft();
}

/** Of a folder: what keeps the first of its failed items back, however deep. */
function firstFailure(task: AnyTask): AnyTask {
  const failed = isOffline(task) ? undefined : task.getSubTasks().find(hasFailures);
  return failed ? firstFailure(failed) : task;
}

/** Bytes, in the drive or the team that is shown. */
export function spaceLeft(): number {
  const { getters, state } = store;
  return getters[state.control.diskMode === 'team' ? 'team/spaceLeft' : 'userInfo/spaceLeft'];
}
