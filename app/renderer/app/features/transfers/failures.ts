import { store } from '@core/store';
import { wayOn, type RefusalCode } from '@protocol/resultCodes';
import { TaskState, type ErrorInfo, type zvTask } from '@transfer/tasks';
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

/** This reason is over. What has failed by it goes on, however deep; in a paused folder it waits with the rest. */
export function goOnAfter(
  code: RefusalCode,
  tasks: readonly AnyTask[],
  isWithinPaused = false,
): void {
  for (const task of tasks) {
    const isHeldUp = hasFailedBy(code, task);
    if (isOffline(task)) {
      if (isHeldUp) task.changeState(TaskState.IDLE);
      continue;
    }
    if (isHeldUp) task.goOn();
    if (isHeldUp && isWithinPaused) task.pause();
    if (!task.isFinish()) goOnAfter(code, task.getSubTasks(), isWithinPaused || task.isPause());
  }
}

/** This reason holds it up, or something in it, however deep. */
export function isHeldUpBy(code: RefusalCode, task: AnyTask): boolean {
  if (hasFailedBy(code, task)) return true;
  if (isOffline(task) || !hasFailures(task)) return false;
  return task.getSubTasks().some((child) => isHeldUpBy(code, child));
}

function hasFailedBy(code: RefusalCode, task: AnyTask): boolean {
  return task.isFail() && task.getErrorInfo().ret === code;
}

/** It was refused for lack of space in the drive or the team that is shown. */
export function lacksSpace(task: AnyTask): boolean {
  if (!hasFailures(task)) return false;
  const { control, team } = store.state;
  const way = wayOn(causeOf(task).ret ?? 0);
  if (control.diskMode !== 'team') return way === 'recycleBin';
  const teamUin = isOffline(task) ? undefined : task.getExtraInfo()?.team_uin;
  return way === 'teamRecycleBin' && teamUin === team.curTeamNode?.getTeamUin();
}

/** All of it that was refused for lack of space would have room by now, as far as the window has heard. */
export function wouldFit(task: AnyTask): boolean {
  return lacksSpace(task) && spaceAfter(task, spaceLeft()) >= 0;
}

/** What stays of so many free bytes once all has arrived that lacks space; negative: it has no room. */
function spaceAfter(task: AnyTask, free: number): number {
  // The service may not have heard how large its own download is.
  if (isOffline(task)) return task.getSize() ? free - task.getSize() : -1;
  if (!task.getSubTasks().some(hasFailures)) return lacksSpace(task) ? free - task.getSize() : free;
  for (const child of task.getSubTasks()) {
    if (free < 0) break;
    if (hasFailures(child)) free = spaceAfter(child, free);
  }
  return free;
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
