import { store } from '@core/store';
import { zvHelper } from '@features/account/zvHelper';
import { openShared } from '@features/share';
import { isOffline, type ListedTask } from '@features/transfers';
import { resultCodes } from '@protocol/resultCodes';
import { leadOf, tellFailure, type Lead } from '@shared/ui';
import { TaskState } from '@transfer/tasks';
import { causeOf, hasFailures } from './taskTexts';

/** A failure that the user can do nothing about. */
const NEEDS_SUPPORT = 2002021;

/** Where the user can do something about a task's failure, or those in a folder that is still under way. */
export function leadOfTask(task: ListedTask): Lead | undefined {
  if (!task.isFail() && !(task.isRunning() && hasFailures(task))) return undefined;
  const cause = causeOf(task);
  if (cause.ret === NEEDS_SUPPORT) return { name: '请点击反馈联系我们', go: () => zvHelper.show() };
  const link = closedLink(task);
  if (!link) return leadOf(cause);
  const ask = async () => {
    const { pwd } = await openShared(link.share_key);
    for (const each of [task, ...store.state.manager!.taskRootNode.getAllTasks()]) {
      const own = closedLink(each);
      if (own?.share_key !== link.share_key) continue;
      own.pwd = pwd;
      each.changeState(TaskState.IDLE);
    }
  };
  // There is none when the user gives up.
  const tell = (failure: unknown) => failure && tellFailure(failure);
  return { name: '输入访问密码', go: () => void ask().catch(tell) };
}

/** Somebody else's link that has got another password since the task began. */
function closedLink(task: ListedTask) {
  const isClosed = task.isFail() && causeOf(task).ret === resultCodes.wrongSharePassword;
  return isClosed && !isOffline(task) ? task.getLink() : undefined;
}
