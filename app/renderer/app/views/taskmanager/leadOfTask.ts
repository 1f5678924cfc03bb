import { store } from '@core/store';
import { zvHelper } from '@features/account/zvHelper';
import { openShared } from '@features/share';
import {
  causeOf,
  goOnAfter,
  hasFailures,
  isOffline,
  isOfSafebox,
  wouldFit,
  type ListedTask,
} from '@features/transfers';
import { resultCodes, wayOn } from '@protocol/resultCodes';
import { leadOf, tellFailure, type Lead } from '@shared/ui';
import { resumeTask } from './taskMenus';

/** A failure that the user can do nothing about. */
const NEEDS_SUPPORT = 2002021;

/** Where the user can do something about a task's failure, or those in a folder that is still under way. */
export function leadOfTask(task: ListedTask): Lead | undefined {
  if (!task.isFail() && !(task.isRunning() && hasFailures(task))) return undefined;
  const cause = causeOf(task);
  if (cause.ret === NEEDS_SUPPORT) return { name: '请点击反馈联系我们', go: () => zvHelper.show() };
  // One that is still under way is tried again when the rest has ended.
  if (isMended(task))
    return task.isFail() ? { name: '重试', go: () => resumeTask(store, task) } : undefined;
  const link = closedLink(task);
  if (link) return { name: '输入访问密码', go: () => void openLink(task, link.share_key) };
  // After a restart the list shows a team's tasks beside the user's drive.
  return leadOf(cause, isOffline(task) ? undefined : task.getExtraInfo()?.team_uin);
}

/** What the user could do about it has been done since, here or elsewhere. */
function isMended(task: ListedTask): boolean {
  const { safebox, manager } = store.state;
  if (wouldFit(task)) return !manager?.spaceNotEnough;
  const isOpen = safebox?.loginTimeout === false;
  return isOfSafebox(task) && isOpen && wayOn(causeOf(task).ret ?? 0) === 'safebox';
}

/** With the new password all go on that wait for it. */
async function openLink(task: ListedTask, shareKey: string): Promise<void> {
  try {
    const { pwd } = await openShared(shareKey);
    const tasks = [task, ...store.state.manager!.taskRootNode.getAllTasks()];
    const ofLink = tasks.filter((each) => linkOf(each)?.share_key === shareKey);
    for (const each of ofLink) linkOf(each)!.pwd = pwd;
    goOnAfter(resultCodes.wrongSharePassword, ofLink);
  } catch (failure) {
    // There is none when the user gives up.
    if (failure) tellFailure(failure);
  }
}

/** Somebody else's link that has got another password since the task began. */
function closedLink(task: ListedTask) {
  const isClosed = task.isFail() && causeOf(task).ret === resultCodes.wrongSharePassword;
  return isClosed ? linkOf(task) : undefined;
}

function linkOf(task: ListedTask) {
  return isOffline(task) ? undefined : task.getLink();
}
